using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// Compares drawn pictures with the expected ones, which are stored beside this file. With KESTRUN_ACCEPT_PICTURES=1 the drawn ones
/// replace the stored ones: look at them before you commit them.
/// </summary>
internal static class Pictures
{
    /// <summary>
    /// Graphics drivers round differently, above all at edges. A pixel counts as different if one of its colour channels differs by
    /// more than this, of 255.
    /// </summary>
    private const int CHANNEL_TOLERANCE = 12;
    /// <summary>The share of a picture's pixels that may be different.</summary>
    private const float PIXEL_TOLERANCE = 0.02f;

    private static readonly string mStoredFolder = Path.Combine(Path.GetDirectoryName(GetSourceFile())!, "Pictures");

    private static bool AcceptsNew => Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PICTURES") == "1";

    /// <summary>Fails if the window doesn't show the stored picture.</summary>
    public static void Compare(string name) => Compare(name, Screen.Width, Screen.Height, Screen.ReadPixels());

    /// <summary>Returns whether the window shows the stored picture. Always true while new pictures are accepted.</summary>
    public static bool IsWindowLike(string name) =>
        AcceptsNew || FindDifference(name, Screen.Width, Screen.Height, Screen.ReadPixels()) <= PIXEL_TOLERANCE;

    /// <summary>Fails if these pixels differ from the stored picture.</summary>
    public static void Compare(string name, int width, int height, Color32[] pixels)
    {
        AssertShowsSomething(pixels);
        if (AcceptsNew)
        {
            Save(GetStoredPath(name), width, height, pixels);
            return;
        }

        float difference = FindDifference(name, width, height, pixels);
        Assert.True(difference <= PIXEL_TOLERANCE,
            $"{100 * difference:F1} % of the picture \"{name}\" differ; the drawn one is {GetDrawnPath(name)}");
    }

    private static string GetStoredPath(string name) => Path.Combine(mStoredFolder, name + ".png");

    private static string GetDrawnPath(string name) => Path.Combine(AppContext.BaseDirectory, "Pictures", name + ".drawn.png");

    private static void Save(string path, int width, int height, Color32[] pixels)
    {
        var picture = new Texture(width, height);
        picture.SetPixels(pixels);
        Directory.CreateDirectory(Path.GetDirectoryName(path)!);
        File.WriteAllBytes(path, picture.EncodePng());
    }

    /// <summary>Compares a drawn picture with the stored one. Also saves the drawn one, so that a developer can look at it.</summary>
    /// <returns>The share of different pixels, from 0 to 1.</returns>
    private static float FindDifference(string name, int width, int height, Color32[] pixels)
    {
        Save(GetDrawnPath(name), width, height, pixels);
        Assert.True(File.Exists(GetStoredPath(name)), $"There is no stored picture \"{name}\" yet; the drawn one is {GetDrawnPath(name)}");
        Texture expected = Texture.Decode(File.ReadAllBytes(GetStoredPath(name)))!;
        Assert.Equal((expected.Width, expected.Height), (width, height));

        int differentPixels = pixels.Zip(expected.GetPixels())
            .Count(pair => GetDifference(pair.First, pair.Second) > CHANNEL_TOLERANCE);
        return (float)differentPixels / pixels.Length;
    }

    /// <summary>
    /// Fails for a picture with few colours or with the magenta of broken shaders. Without this check such a picture could become the
    /// stored one.
    /// </summary>
    private static void AssertShowsSomething(Color32[] pixels)
    {
        const int MIN_COLORS = 16;
        Assert.True(pixels.Distinct().Take(MIN_COLORS).Count() == MIN_COLORS, "The picture is blank.");
        Assert.DoesNotContain(new Color32(255, 0, 255), pixels);
    }

    /// <summary>Returns the difference of the colour channel that differs most.</summary>
    private static int GetDifference(Color32 a, Color32 b) =>
        Math.Max(Math.Abs(a.R - b.R), Math.Max(Math.Abs(a.G - b.G), Math.Abs(a.B - b.B)));

    private static string GetSourceFile([CallerFilePath] string path = "") => path;
}
