// The mean of two rings of points around each one; several passes make a soft blur.
uniform float _BlurOffset;
uniform vec2 _Size;

vec4 ring(vec2 away) {
    return texture(tex, uv + away) + texture(tex, uv - away) + texture(tex, uv + vec2(away.x, -away.y)) +
           texture(tex, uv + vec2(-away.x, away.y));
}

void main() {
    // Between two pixels lies the mean of both, hence the half.
    o = (ring((_BlurOffset - 0.5) / _Size) + ring((floor(_BlurOffset * 0.5) + 0.5) / _Size)) / 8.0;
}
