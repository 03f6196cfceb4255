// Looks of the whole map: less colour, a coloured edge, an edge of other colour and contrast.
uniform bool POST_SATURATION_ENABLED;
uniform float _Saturation;
uniform vec4 _SaturationColorKey;

uniform bool POST_COLOR_OPERATION_VIGNETTE_ENABLED;
uniform float _ColorOperationVignetteSaturation;
uniform float _ColorOperationVignetteContrast;
uniform float _ColorOperationVignetteRadius;
uniform float _ColorOperationVignetteSmoothness;

uniform bool POST_VIGNETTE_ENABLED;
uniform bool VIGNETTE_BLENDMODE_ADD;
uniform bool VIGNETTE_BLENDMODE_MULTIPLY;
uniform bool VIGNETTE_NOISE;
uniform vec4 _VignetteColorStart;
uniform vec4 _VignetteColorEnd;
uniform float _VignetteRadius;
uniform float _VignetteSmoothness;
uniform float _VignetteNoise;
uniform sampler2D _VignetteNoiseTexture;
uniform vec4 _VignetteNoiseTexture_ST;

vec3 saturated(vec3 colour, float much, vec3 grey) {
    return mix(dot(colour, vec3(0.299, 0.587, 0.114)) * grey, colour, much);
}

// 0 in the middle, 1 at the corners.
float edge(float radius, float smoothness) {
    float away = length(uv - 0.5) * 1.4142;
    return smoothstep(radius - smoothness, radius + 0.001, away);
}

void main() {
    vec3 colour = texture(tex, uv).rgb;
    if (POST_SATURATION_ENABLED) colour = saturated(colour, _Saturation, _SaturationColorKey.rgb);
    if (POST_COLOR_OPERATION_VIGNETTE_ENABLED) {
        vec3 other = saturated(colour, _ColorOperationVignetteSaturation, vec3(1));
        other = (other - 0.5) * _ColorOperationVignetteContrast + 0.5;
        colour = mix(colour, other, edge(_ColorOperationVignetteRadius, _ColorOperationVignetteSmoothness));
    }
    if (POST_VIGNETTE_ENABLED) {
        float much = edge(_VignetteRadius, _VignetteSmoothness);
        if (VIGNETTE_NOISE) {
            vec2 place = uv * _VignetteNoiseTexture_ST.xy + _VignetteNoiseTexture_ST.zw;
            much = clamp(much + (texture(_VignetteNoiseTexture, place).r - 0.5) * _VignetteNoise, 0.0, 1.0);
        }
        vec4 tint = mix(_VignetteColorStart, _VignetteColorEnd, much);
        colour = VIGNETTE_BLENDMODE_ADD        ? colour + tint.rgb * tint.a
                 : VIGNETTE_BLENDMODE_MULTIPLY ? colour * mix(vec3(1), tint.rgb, tint.a)
                                               : mix(colour, tint.rgb, tint.a);
    }
    o = vec4(clamp(colour, 0.0, 1.0), 1);
}
