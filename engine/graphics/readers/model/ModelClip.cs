using System.Text.Json.Nodes;
using SharpGLTF.Schema2;

namespace Engine;

/// <summary>Makes clips of a model file's animations.</summary>
internal static class ModelClip
{
    /// <summary>Keys a second for curves that aren't straight.</summary>
    private const float RATE = 30;

    /// <param name="pathOf">A node's path below the model's root; null for one that the model doesn't have.</param>
    public static AnimationClip Make(Animation source, Func<Node, string?> pathOf)
    {
        var curves = new List<Curve>();
        foreach (AnimationChannel channel in source.Channels)
        {
            if (channel.TargetNode is not { } node || pathOf(node) is not { } path)
                continue;
            if (channel.GetTranslationSampler() is { } places)
                curves.Add(Make(path, CurveKind.Position, places, place => new(Mirror.Point(place), 0)));
            if (channel.GetRotationSampler() is { } turns)
                curves.Add(Make(path, CurveKind.Rotation, turns, ToVector));
            if (channel.GetScaleSampler() is { } scales)
                curves.Add(Make(path, CurveKind.Scale, scales, scale => new(scale, 0)));
        }
        curves.Sort((a, b) => string.CompareOrdinal(a.Path, b.Path));
        return new AnimationClip(source.Name ?? "", WrapOf(source), curves);
    }

    /// <summary>"wrap" in the animation's own data says what it does at its end; without it, it runs once.</summary>
    private static WrapMode WrapOf(Animation source)
    {
        string? wrap = source.Extras is JsonObject extras ? extras["wrap"]?.ToString() : null;
        return Enum.TryParse(wrap, ignoreCase: true, out WrapMode mode) ? mode : WrapMode.Once;
    }

    private static Curve Make<T>(string path, CurveKind kind, IAnimationSampler<T> sampler, Func<T, Vector4> convert)
    {
        (float Time, T Value)[] keys = sampler.InterpolationMode switch
        {
            AnimationInterpolationMode.STEP => [.. Steps([.. sampler.GetLinearKeys()])],
            AnimationInterpolationMode.CUBICSPLINE => [.. Bends(sampler)],
            _ => [.. sampler.GetLinearKeys()],
        };
        return new(path, kind, [.. keys.Select(key => key.Time)], [.. keys.Select(key => convert(key.Value))]);
    }

    /// <summary>Holds each value until the next key, and jumps there.</summary>
    private static IEnumerable<(float, T)> Steps<T>((float Time, T Value)[] keys)
    {
        for (int i = 0; i < keys.Length; i++)
        {
            if (i > 0)
                yield return (keys[i].Time, keys[i - 1].Value);
            yield return keys[i];
        }
    }

    private static IEnumerable<(float, T)> Bends<T>(IAnimationSampler<T> sampler)
    {
        var curve = sampler.CreateCurveSampler();
        float[] keys = [.. sampler.GetCubicKeys().Select(key => key.Key)];
        for (int i = 0; i < keys.Length; i++)
        {
            float end = i + 1 < keys.Length ? keys[i + 1] : keys[i];
            yield return (keys[i], curve.GetPoint(keys[i]));
            for (float time = keys[i] + 1 / RATE; time < end; time += 1 / RATE)
                yield return (time, curve.GetPoint(time));
        }
    }

    private static Vector4 ToVector(Quaternion q)
    {
        q = Mirror.Rotation(q);
        return new(q.X, q.Y, q.Z, q.W);
    }
}
