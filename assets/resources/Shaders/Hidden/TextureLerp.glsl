// Goes over to another picture.
uniform sampler2D _Texture2;
uniform float Blend;

void main() { o = mix(texture(tex, uv), texture(_Texture2, uv), Blend); }
