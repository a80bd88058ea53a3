using Xunit;

namespace Engine.Tests.Graphics;

public sealed class EdgeSmootherTests : WorldTest
{
    /// <summary>Two colours as alpha, red, green and blue.</summary>
    private const uint DARK = 0xFF203040, LIGHT = 0x80E0D0C0;
    /// <summary>The edge moves by one pixel to the right after this many rows.</summary>
    private const int ROWS_PER_STEP = 3;

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    /// <summary>
    /// The image is dark on the left and light on the right of a slanted edge. The sizes aren't multiples of the number of
    /// pixels that are smoothed at once. The later images are smaller, because the buffers then contain old pixels.
    /// </summary>
    [WindowFact]
    public void Only_pixels_next_to_a_slanted_edge_are_mixed()
    {
        Step();
        foreach ((int width, int height) in ((int, int)[])[(150, 50), (70, 33), (32, 1)])
        {
            var original = new uint[width * height];
            for (int y = 0; y < height; y++)
                for (int x = 0; x < width; x++)
                    original[y * width + x] = x < GetEdge(y) ? DARK : LIGHT;

            uint[] smoothed = Smooth(width, height, original);

            for (int y = 0; y < height; y++)
            {
                uint[] originalRow = original[(y * width)..((y + 1) * width)], row = smoothed[(y * width)..((y + 1) * width)];
                Assert.Equal(originalRow.Select(GetAlpha), row.Select(GetAlpha));
                // The colours never get darker from left to right, and only the two pixels at the edge may differ.
                Assert.Equal(row.Select(GetRed).Order(), row.Select(GetRed));
                Assert.All(row[..(GetEdge(y) - 1)], color => Assert.Equal(DARK, color));
                Assert.All(row[(GetEdge(y) + 1)..], color => Assert.Equal(LIGHT, color));
            }
            for (int y = 2; y < height - 2; y++)
            {
                bool isStep = GetEdge(y) != GetEdge(y - 1);
                if (isStep)
                    Assert.InRange(GetRed(smoothed[y * width + GetEdge(y - 1)]), GetRed(DARK) + 20, GetRed(LIGHT) - 20);
            }
        }

        // Returns the first light pixel of a row.
        static int GetEdge(int y) => 20 + y / ROWS_PER_STEP;

        static uint GetAlpha(uint color) => color >> 24;
        static uint GetRed(uint color) => color >> 16 & 0xFF;
    }

    private static uint[] Smooth(int width, int height, uint[] pixels)
    {
        var image = new RenderTexture(width, height, depthBits: 0);
        image.GpuTarget.WriteBgra(pixels);
        EdgeSmoother.Smooth(image.GpuTarget);
        var smoothed = new uint[pixels.Length];
        image.GpuTarget.ReadBgra(smoothed);
        EngineObject.Destroy(image);
        return smoothed;
    }
}
