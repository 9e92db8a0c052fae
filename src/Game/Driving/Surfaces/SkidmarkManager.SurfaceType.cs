using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Driving.Surfaces;

public sealed partial class SkidmarkManager
{
    /// <summary>Which value of a wheel drives an effect.</summary>
    public enum ResponseSource { Slip, WheelLoad }

    /// <summary>How tyres mark one kind of ground, and how they smoke on it.</summary>
    public sealed class SurfaceType
    {
        public string tag = "";

        // ---- marks
        public Vector4 markColor = new(0, 0, 0, 1);
        public ResponseSource skidmarkSource = ResponseSource.Slip;
        public float skidmarkThreshold = 0.2f, skidmarkFullResponse = 1; // input at which marks begin, and at which they are complete
        public float intensityMultiplier = 1;

        // ---- smoke
        public bool emitSmoke = true;
        public ResponseSource smokeSource = ResponseSource.Slip;
        public float smokeThreshold = 0.1f, smokeFullResponse = 1;
        public Vector4 smokeColor = new(0.8f, 0.8f, 0.8f, 0.5f);
        public float smokeEmissionMultiplier = 1, smokeLifetimeMultiplier = 1;

        public float GetSkidmarkInput(float slipValue, float wheelLoadValue) => Pick(skidmarkSource, slipValue, wheelLoadValue);
        public float GetSmokeInput(float slipValue, float wheelLoadValue) => Pick(smokeSource, slipValue, wheelLoadValue);

        public float EvaluateSkidmarkResponse(float slipValue, float wheelLoadValue) =>
            EvaluateResponse(GetSkidmarkInput(slipValue, wheelLoadValue), skidmarkThreshold, skidmarkFullResponse);

        public float EvaluateSmokeResponse(float slipValue, float wheelLoadValue) =>
            EvaluateResponse(GetSmokeInput(slipValue, wheelLoadValue), smokeThreshold, smokeFullResponse);

        static float Pick(ResponseSource source, float slip, float load) => source == ResponseSource.Slip ? slip : load;

        /// <summary>0 below the threshold, 1 from the full response on.</summary>
        public static float EvaluateResponse(float input, float threshold, float fullResponse)
        {
            (input, threshold, fullResponse) = (Maths.Clamp01(input), Maths.Clamp01(threshold), Maths.Clamp01(fullResponse));
            if (fullResponse <= threshold) return input >= threshold ? 1 : 0;
            return Maths.InverseLerp(threshold, fullResponse, input);
        }
    }
}
