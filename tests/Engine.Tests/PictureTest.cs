using System.Runtime.CompilerServices;
using Xunit;

namespace Engine.Tests;

/// <summary>
/// The base of tests that draw into a real window and compare what stands there with a stored picture. With
/// KESTRUN_ACCEPT_PICTURES=1 the new pictures take the place of the stored ones: look at them before you commit them.
/// </summary>
public abstract class PictureTest : WorldTest
{
    /// <summary>Drivers round differently, above all at edges: so much of a channel may differ, and so many pixels more than that.</summary>
    private const int CHANNEL_TOLERANCE = 12;
    private const float PIXEL_TOLERANCE = 0.02f;

    protected override HostOptions Options => new() { Window = true, Width = 640, Height = 360, Title = GetType().Name };

    public override void Dispose()
    {
        uint error = Gpu.Error;
        base.Dispose();
        Assert.Equal(0u, error);
    }

    protected void AssertPicture(string name) => AssertPicture(name, Screen.Width, Screen.Height, Screen.ReadPixels());

    protected static void AssertPicture(string name, int width, int height, Color32[] pixels, [CallerFilePath] string here = "")
    {
        AssertShowsSomething(pixels);
        byte[] png = Texture.EncodePng(width, height, pixels);
        string stored = Path.Combine(AppContext.BaseDirectory, "Pictures", name + ".png");
        if (Environment.GetEnvironmentVariable("KESTRUN_ACCEPT_PICTURES") == "1")
        {
            File.WriteAllBytes(Path.Combine(Path.GetDirectoryName(here)!, "Pictures", name + ".png"), png);
            return;
        }

        string drawn = Path.Combine(AppContext.BaseDirectory, "Pictures", name + ".drawn.png");
        Directory.CreateDirectory(Path.GetDirectoryName(drawn)!);
        File.WriteAllBytes(drawn, png);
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
}
