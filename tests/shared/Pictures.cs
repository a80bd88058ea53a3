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

    public static void Compare(string name, int width, int height, Color32[] pixels)
    {
        AssertShowsSomething(pixels);
        var picture = new Texture(width, height);
        picture.SetPixels(pixels);
        string stored = Path.Combine(mStored, name + ".png");
        if (Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PICTURES") == "1")
        {
            File.WriteAllBytes(stored, picture.EncodePng());
            return;
        }

        string drawn = Path.Combine(AppContext.BaseDirectory, "Pictures", name + ".drawn.png");
        Directory.CreateDirectory(Path.GetDirectoryName(drawn)!);
        File.WriteAllBytes(drawn, picture.EncodePng());
        Assert.True(File.Exists(stored), $"There is no stored picture \"{name}\" yet; the drawn one is {drawn}");
        Texture expected = Texture.Decode(File.ReadAllBytes(stored))!;
        Assert.Equal((expected.Width, expected.Height), (width, height));
        Color32[] wanted = expected.GetPixels();
        int different = 0;
        for (int i = 0; i < pixels.Length; i++)
            if (Difference(pixels[i], wanted[i]) > CHANNEL_TOLERANCE)
                different++;
        Assert.True(different <= pixels.Length * PIXEL_TOLERANCE,
            $"{100f * different / pixels.Length:F1} % of the picture \"{name}\" differ; the drawn one is {drawn}");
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
