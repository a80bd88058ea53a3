using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Compares pictures with stored ones. With KESTRUN_ACCEPT_PICTURES=1 the new ones take their place: look at them before
/// you commit them.
/// </summary>
internal static class Pictures
{
    /// <summary>
    /// Drivers round differently, above all at edges: so much of a channel may differ, and so many pixels more than that.
    /// </summary>
    private const int CHANNEL_TOLERANCE = 12;
    private const float PIXEL_TOLERANCE = 0.02f;

    private static readonly string mStored = Path.Combine(Path.GetDirectoryName(ThisFile())!, "Pictures");

    /// <summary>What stands in the window.</summary>
    public static void Compare(string name) => Compare(name, Screen.Width, Screen.Height, Screen.ReadPixels());

    /// <summary>The window shows what is stored, or what will be.</summary>
    public static bool IsLike(string name) =>
        AcceptsNew || FindDifference(name, Screen.Width, Screen.Height, Screen.ReadPixels()) <= PIXEL_TOLERANCE;

    public static void Compare(string name, int width, int height, Color32[] pixels)
    {
        AssertShowsSomething(pixels);
        if (AcceptsNew)
        {
            Save(PathOf(name), width, height, pixels);
            return;
        }
        float different = FindDifference(name, width, height, pixels);
        Assert.True(different <= PIXEL_TOLERANCE,
            $"{100 * different:F1} % of the picture \"{name}\" differ; the drawn one is {PathOfDrawn(name)}");
    }

    private static bool AcceptsNew => Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PICTURES") == "1";

    private static string PathOf(string name) => Path.Combine(mStored, name + ".png");

    private static string PathOfDrawn(string name) => Path.Combine(AppContext.BaseDirectory, "Pictures", name + ".drawn.png");

    private static void Save(string path, int width, int height, Color32[] pixels)
    {
        var picture = new Texture(width, height);
        picture.SetPixels(pixels);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, picture.EncodePng());
    }

    /// <summary>Also leaves the picture where one can look at it.</summary>
    /// <returns>How much of it differs from the stored one, from 0 to 1.</returns>
    private static float FindDifference(string name, int width, int height, Color32[] pixels)
    {
        Save(PathOfDrawn(name), width, height, pixels);
        Assert.True(File.Exists(PathOf(name)), $"There is no stored picture \"{name}\" yet; the drawn one is {PathOfDrawn(name)}");
        Texture expected = Texture.Decode(File.ReadAllBytes(PathOf(name)))!;
        Assert.Equal((expected.Width, expected.Height), (width, height));
        return (float)pixels.Zip(expected.GetPixels()).Count(pair => Difference(pair.First, pair.Second) > CHANNEL_TOLERANCE)
            / pixels.Length;
    }

    /// <summary>A stored picture can be wrong too: neither a blank one nor one with the colour of broken shaders counts.</summary>
    private static void AssertShowsSomething(Color32[] pixels)
    {
        Assert.True(pixels.Distinct().Take(16).Count() == 16, "The picture is blank.");
        Assert.DoesNotContain(new Color32(255, 0, 255), pixels);
    }

    private static int Difference(Color32 a, Color32 b) =>
        Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));

    private static string ThisFile([CallerFilePath] string path = "") => path;
}
