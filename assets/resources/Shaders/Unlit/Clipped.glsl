// Shows of a widget only what lies inside the clip picture, which covers _CameraRect of the world.
uniform sampler2D _ClipTexture;
uniform vec4 _CameraRect;
uniform vec2 _Size;
uniform mat4 _ToWorld;

void main() {
    vec2 world = (_ToWorld * vec4(gl_FragCoord.xy / _Size * 2.0 - 1.0, 0, 1)).xy;
    vec2 place = (world - _CameraRect.xy) / _CameraRect.zw;
    vec2 inside = step(0.0, place) * step(place, vec2(1));
    o = texture(tex, uv) * colour * texture(_ClipTexture, vec2(place.x, 1.0 - place.y)).a * inside.x * inside.y;
}
