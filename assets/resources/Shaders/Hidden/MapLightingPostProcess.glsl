// Night in which each of the three colours becomes another one. What is lit keeps its own.
uniform vec4 _NightColorR;
uniform vec4 _NightColorG;
uniform vec4 _NightColorB;
uniform sampler2D _LightTexture;

void main() {
    vec3 day = texture(tex, uv).rgb;
    vec3 night = day.r * _NightColorR.rgb + day.g * _NightColorG.rgb + day.b * _NightColorB.rgb;
    o = vec4(mix(night, day, texture(_LightTexture, uv).rgb), 1);
}
