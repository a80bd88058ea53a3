using Xunit;

namespace Engine.Tests.Graphics;

public sealed class EdgeSmootherTests : WorldTest
{
    private const uint DARK = 0xFF203040, LIGHT = 0x80E0D0C0;

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    /// <summary>Neither side is a multiple of what is smoothed at once, and smaller pictures come after larger ones.</summary>
    [WindowFact]
    public void Steps_of_a_slanting_edge_melt_and_all_else_stays()
    {
        Step();
        foreach ((int width, int height) in ((int, int)[])[(150, 50), (70, 33), (32, 1)])
        {
            uint[] before = [.. Enumerable.Range(0, width * height).Select(i => i % width < EdgeIn(i / width) ? DARK : LIGHT)];
            uint[] after = Smooth(width, height, before);
            for (int y = 0; y < height; y++)
            {
                uint[] row = after[(y * width)..((y + 1) * width)];
                Assert.Equal(before.Skip(y * width).Select(color => color >> 24).Take(width), row.Select(color => color >> 24));
                Assert.Equal(row.Select(Red).Order(), row.Select(Red));
                Assert.All(row[..(EdgeIn(y) - 1)], color => Assert.Equal(DARK, color));
                Assert.All(row[(EdgeIn(y) + 1)..], color => Assert.Equal(LIGHT, color));
            }
            // Each step is three pixels high: those beside its ends are mixed.
            for (int y = 2; y < height - 2; y++)
                if (EdgeIn(y) != EdgeIn(y - 1))
                    Assert.InRange(Red(after[y * width + EdgeIn(y - 1)]), Red(DARK) + 20, Red(LIGHT) - 20);
        }

        static int EdgeIn(int y) => 20 + y / 3;
        static uint Red(uint color) => color >> 16 & 0xFF;
    }

    private static uint[] Smooth(int width, int height, uint[] pixels)
    {
        var picture = new RenderTexture(width, height, depthBits: 0);
        picture.GpuTarget.WriteBgra(pixels);
        EdgeSmoother.Smooth(picture.GpuTarget);
        var smoothed = new uint[pixels.Length];
        picture.GpuTarget.ReadBgra(smoothed);
        EngineObject.Destroy(picture);
        return smoothed;
    }
}
