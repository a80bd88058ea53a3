using System.Text.Json.Nodes;
using SharpGLTF.Schema2;

namespace Engine;

/// <summary>Creates clips from the animations in a model file.</summary>
internal static class ModelClip
{
    /// <summary>The number of keys per second for curves that aren't linear.</summary>
    private const float KEYS_PER_SECOND = 30;

    /// <param name="getPath">
    /// Returns a node's path below the root of the model; null if the node isn't part of the model.
    /// </param>
    public static AnimationClip Create(Animation source, Func<Node, string?> getPath)
    {
        var curves = new List<Curve>();
        foreach (AnimationChannel channel in source.Channels)
        {
            string? path = channel.TargetNode is null ? null : getPath(channel.TargetNode);
            if (path is null)
                continue;
            if (channel.GetTranslationSampler() is { } positions)
                curves.Add(CreateCurve(path, CurveKind.Position, positions, position => new(ModelSpace.ConvertPoint(position), 0)));
            if (channel.GetRotationSampler() is { } rotations)
                curves.Add(CreateCurve(path, CurveKind.Rotation, rotations, ConvertRotation));
            if (channel.GetScaleSampler() is { } scales)
                curves.Add(CreateCurve(path, CurveKind.Scale, scales, scale => new(scale, 0)));
        }
        // The clip searches for a node again whenever the path changes, so put the curves of each node together.
        curves.Sort((a, b) => string.CompareOrdinal(a.Path, b.Path));
        return new AnimationClip(source.Name ?? "", GetWrapMode(source), curves);
    }

    /// <summary>
    /// Reads what the clip does at its end from "wrap" in the animation's extra data. By default it plays once.
    /// </summary>
    private static WrapMode GetWrapMode(Animation source)
    {
        string? wrap = source.Extras is JsonObject extras ? extras["wrap"]?.ToString() : null;
        return Enum.TryParse(wrap, ignoreCase: true, out WrapMode mode) ? mode : WrapMode.Once;
    }

    private static Curve CreateCurve<T>(string path, CurveKind kind, IAnimationSampler<T> sampler, Func<T, Vector4> convert)
    {
        (float Time, T Value)[] keys = sampler.InterpolationMode switch
        {
            AnimationInterpolationMode.STEP => [.. GetStepKeys([.. sampler.GetLinearKeys()])],
            AnimationInterpolationMode.CUBICSPLINE => [.. GetSplineKeys(sampler)],
            _ => [.. sampler.GetLinearKeys()],
        };
        return new(path, kind, [.. keys.Select(key => key.Time)], [.. keys.Select(key => convert(key.Value))]);
    }

    /// <summary>Adds a second key before each jump, so that every value stays the same until the next key.</summary>
    private static IEnumerable<(float, T)> GetStepKeys<T>((float Time, T Value)[] keys)
    {
        for (int i = 0; i < keys.Length; i++)
        {
            if (i > 0)
                yield return (keys[i].Time, keys[i - 1].Value);
            yield return keys[i];
        }
    }

    /// <summary>Adds keys between those of a curved line, so that straight lines between them are close to it.</summary>
    private static IEnumerable<(float, T)> GetSplineKeys<T>(IAnimationSampler<T> sampler)
    {
        var curve = sampler.CreateCurveSampler();
        float[] times = [.. sampler.GetCubicKeys().Select(key => key.Key)];
        for (int i = 0; i < times.Length; i++)
        {
            float end = i + 1 < times.Length ? times[i + 1] : times[i];
            yield return (times[i], curve.GetPoint(times[i]));
            for (float time = times[i] + 1 / KEYS_PER_SECOND; time < end; time += 1 / KEYS_PER_SECOND)
                yield return (time, curve.GetPoint(time));
        }
    }

    private static Vector4 ConvertRotation(Quaternion q)
    {
        q = ModelSpace.ConvertRotation(q);
        return new(q.X, q.Y, q.Z, q.W);
    }
}
