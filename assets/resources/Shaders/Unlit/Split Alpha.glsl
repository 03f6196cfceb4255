// Pictures whose alpha lies in a texture of its own.
uniform sampler2D _AlphaTex;

void main() { o = vec4(texture(tex, uv).rgb, 1) * texture(_AlphaTex, uv).g * colour; }
