// Rings that run over the picture and bend it. Of each: its middle, its radius and by how much it shifts what it passes, as
// parts of the picture's height.
uniform vec4 _Ring0;
uniform vec4 _Ring1;
uniform vec4 _Ring2;
uniform float _Aspect;

vec2 shift(vec4 ring) {
    vec2 away = (vec2(uv.x, 1.0 - uv.y) - ring.xy) * vec2(_Aspect, 1.0);
    float far = length(away), beside = (far - ring.z) / max(ring.z * 0.25, 0.001);
    return ring.w > 0.0 && far > 0.0 ? away / far * exp(-beside * beside) * ring.w : vec2(0.0);
}

void main() {
    vec2 way = shift(_Ring0) + shift(_Ring1) + shift(_Ring2);
    o = texture(tex, uv - vec2(way.x / _Aspect, -way.y)) * colour;
}
