using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// Smooths the edges of a finished image for software rendering. It mixes each pixel at an edge with its neighbours
/// along the edge. The work is divided among all CPU cores. Each core processes 32 pixels at a time and quickly skips
/// pixels without edges, which a shader can't do.
/// </summary>
internal static unsafe class EdgeSmoother
{
    private const int PIXELS_AT_ONCE = 32;
    /// <summary>The number of rows in a strip. Each core processes one strip at a time.</summary>
    private const int ROWS_PER_STRIP = 16;
    /// <summary>
    /// The number of unused entries before the first pixel and after the last one, because vector instructions read
    /// beyond both.
    /// </summary>
    private const int MARGIN = PIXELS_AT_ONCE;

    private static readonly Worker mWorker = new();
    private static uint[] mPixels = [], mSmoothed = [];
    private static byte[] mBrightness = [];
    private static int mWidth, mHeight, mUnfinishedStrips;
    /// <summary>
    /// The number of strips that no thread has taken yet; 0 or less if there is no work. A thread may only use the
    /// strip that it got by decreasing this number. If a thread was delayed, the next image may have started already,
    /// and its height may differ.
    /// </summary>
    private static int mWaitingStrips;

    /// <summary>Smooths an image with 8 bits per colour component. Other images stay unchanged.</summary>
    public static void Smooth(GpuTarget image)
    {
        (int width, int height) = (image.Width, image.Height);
        if (width < PIXELS_AT_ONCE || image.IsHighRange)
            return;
        int size = width * height + 2 * MARGIN;
        if (mPixels.Length < size)
        {
            mPixels = new uint[size];
            mSmoothed = new uint[size];
            mBrightness = new byte[size];
        }
        image.ReadBgra(mPixels.AsSpan(MARGIN));

        // Start the other threads, and work on this one too. Writing mWaitingStrips last makes the work available.
        int strips = (height + ROWS_PER_STRIP - 1) / ROWS_PER_STRIP;
        mWidth = width;
        mHeight = height;
        mUnfinishedStrips = strips;
        Volatile.Write(ref mWaitingStrips, strips);
        for (int i = 1; i < Environment.ProcessorCount; i++)
            ThreadPool.UnsafeQueueUserWorkItem(mWorker, preferLocal: false);
        SmoothStrips();

        var wait = new SpinWait();
        while (Volatile.Read(ref mUnfinishedStrips) > 0)
            wait.SpinOnce(sleep1Threshold: -1);
        image.WriteBgra(mSmoothed.AsSpan(MARGIN));
    }

    /// <summary>Takes strips and smooths them until none is left.</summary>
    private static void SmoothStrips()
    {
        while (true)
        {
            int strip = Interlocked.Decrement(ref mWaitingStrips);
            if (strip < 0)
                return;
            int first = strip * ROWS_PER_STRIP, end = Math.Min(first + ROWS_PER_STRIP, mHeight);
            // The rows on both sides of a strip's border are computed by two threads, with the same result.
            for (int y = Math.Max(first - 1, 0); y < Math.Min(end + 1, mHeight); y++)
                CalculateBrightness(y);
            for (int y = first; y < end; y++)
                SmoothRow(y);
            Interlocked.Decrement(ref mUnfinishedStrips);
        }
    }

    /// <summary>
    /// Computes the brightness of each pixel in a row: 0.3 of its red, 0.6 of its green and 0.1 of its blue.
    /// </summary>
    private static void CalculateBrightness(int y)
    {
        int row = MARGIN + y * mWidth;
        fixed (uint* pixels = &mPixels[row])
        fixed (byte* brightness = &mBrightness[row])
            for (int x = 0; x < mWidth; x += PIXELS_AT_ONCE)
            {
                // The last group of pixels in a row can overlap the one before it.
                int start = Math.Min(x, mWidth - PIXELS_AT_ONCE);
                uint* group = pixels + start;
                Vector256<ushort> first = Vector256.Narrow(GetBrightness(group), GetBrightness(group + 8));
                Vector256<ushort> second = Vector256.Narrow(GetBrightness(group + 16), GetBrightness(group + 24));
                Vector256.Narrow(first, second).Store(brightness + start);
            }
    }

    /// <summary>Returns the brightness of 8 pixels, from 0 to 255.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<uint> GetBrightness(uint* pixels)
    {
        // The share of each colour in 256ths. Blue and red are computed together, in the two halves of a number.
        const uint BLUE_AND_RED = 25 | 77 << 16, GREEN = 154;
        Vector256<uint> color = Vector256.Load(pixels), bytes = Vector256.Create(0x00FF00FFu);
        Vector256<ushort> parts = (color & bytes).AsUInt16() * Vector256.Create(BLUE_AND_RED).AsUInt16()
            + (color >> 8 & bytes).AsUInt16() * Vector256.Create(GREEN).AsUInt16();
        return (parts.AsUInt32() + (parts.AsUInt32() >> 16) & Vector256.Create(0xFFFFu)) >> 8;
    }

    private static void SmoothRow(int y)
    {
        // The distances in memory to the pixels one and two rows below and above. The image begins with its lowest row, so
        // the distance to a row below is negative. At the edge of the image, the last row stands for the missing ones.
        int width = mWidth, row = MARGIN + y * width;
        int below = y > 0 ? -width : 0, above = y < mHeight - 1 ? width : 0;
        int below2 = y > 1 ? -2 * width : below, above2 = y < mHeight - 2 ? 2 * width : above;
        fixed (uint* pixels = &mPixels[row], smoothed = &mSmoothed[row])
        fixed (byte* brightness = &mBrightness[row])
            for (int x = 0; x < width; x += PIXELS_AT_ONCE)
            {
                // The last group of pixels in a row can overlap the one before it.
                int start = Math.Min(x, width - PIXELS_AT_ONCE);
                // One bit for each pixel of the group. The lowest bit belongs to the pixel on the left.
                uint edges = FindEdges(brightness + start, below, above);
                // Mixing reads two pixels to the left and right. For the first two and the last two pixels of a row, these
                // belong to other rows, so don't treat them as edges.
                if (start == 0)
                    edges &= ~0u << 2;
                if (start == width - PIXELS_AT_ONCE)
                    edges &= ~0u >> 2;
                // Mix 8 pixels at a time. The lowest 8 bits of the edges belong to them.
                for (int i = 0; i < PIXELS_AT_ONCE; i += 8)
                {
                    uint* from = pixels + start + i;
                    Vector256<uint> own = Vector256.Load(from);
                    if ((edges & 0xFF) != 0)
                        own = MixWithNeighbours(own, from, brightness + start + i, edges, below, above, below2, above2);
                    own.Store(smoothed + start + i);
                    edges >>= 8;
                }
            }
    }

    /// <summary>Returns a bit for each of 32 pixels: 1 if its brightness differs much from that of a neighbour.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static uint FindEdges(byte* brightness, int below, int above)
    {
        Vector256<byte> own = Vector256.Load(brightness);
        Vector256<byte> left = Vector256.Load(brightness - 1), right = Vector256.Load(brightness + 1);
        Vector256<byte> down = Vector256.Load(brightness + below), up = Vector256.Load(brightness + above);
        Vector256<byte> darkest = Vector256.Min(Vector256.Min(Vector256.Min(left, right), Vector256.Min(down, up)), own);
        Vector256<byte> brightest = Vector256.Max(Vector256.Max(Vector256.Max(left, right), Vector256.Max(down, up)), own);
        // The difference must exceed about a sixth of the brightest pixel (1/8 + 1/32), and 6 % of white. Bytes can only be
        // shifted in pairs, so clear the bits that come from the other byte.
        Vector256<byte> sixth = (brightest.AsUInt16() >> 3).AsByte() & Vector256.Create((byte)0x1F);
        sixth += (brightest.AsUInt16() >> 5).AsByte() & Vector256.Create((byte)0x07);
        Vector256<byte> minDifference = Vector256.Max(sixth, Vector256.Create((byte)15));
        return Vector256.GreaterThan(brightest - darkest, minDifference).ExtractMostSignificantBits();
    }

    /// <summary>
    /// Mixes pixels with their neighbours. An edge that is almost horizontal or vertical has long steps, so pixels up
    /// to 1.6 pixels away along the edge are mixed in. For a diagonal edge, the neighbours across it count more.
    /// </summary>
    private static Vector256<uint> MixWithNeighbours(
        Vector256<uint> own, uint* pixels, byte* brightness, uint edges, int below, int above, int below2, int above2)
    {
        // Find out how far to mix: "reach" pixels along the edge, and a share "toSide" of the pixels across it.
        Vector256<float> left = ToFloats(brightness - 1), right = ToFloats(brightness + 1);
        Vector256<float> down = ToFloats(brightness + below), up = ToFloats(brightness + above);
        Vector256<float> changeX = Vector256.Abs(left - right), changeY = Vector256.Abs(down - up);
        Vector256<float> across = Vector256.Min(changeX, changeY);
        // The same change of brightness is more visible in a dark area, so it has more effect there. 0.4 decides how soft all
        // edges become, and 0.03 how much less soft they are in bright areas. The 2 prevents a division by 0 in black ones.
        Vector256<float> slope = Vector256.Create(0.4f) / (across + (left + right + down + up) * 0.03f + Vector256.Create(2f));
        Vector256<float> reach = Vector256.Min(Vector256.Max(changeX, changeY) * slope, Vector256.Create(1.6f));
        Vector256<float> toNext = Vector256.Min(reach, Vector256<float>.One);
        Vector256<float> toSecond = reach - toNext, toSide = across * slope;

        // Read the neighbours along the edge (next, second) and across it (side). An edge is level if the brightness
        // changes more from bottom to top than from left to right.
        Vector256<uint> isLevel = Vector256.GreaterThan(changeY, changeX).AsUInt32();
        Vector256<uint> x = GetAverage(pixels - 1, pixels + 1), y = GetAverage(pixels + below, pixels + above);
        Vector256<uint> next = Vector256.ConditionalSelect(isLevel, x, y), side = Vector256.ConditionalSelect(isLevel, y, x);
        Vector256<uint> x2 = GetAverage(pixels - 2, pixels + 2), y2 = GetAverage(pixels + below2, pixels + above2);
        Vector256<uint> second = Vector256.ConditionalSelect(isLevel, x2, y2);

        // Mix blue, green and red one after another. The alpha stays the same.
        Vector256<uint> mixed = own & Vector256.Create(0xFF000000u);
        for (int shift = 0; shift < 24; shift += 8)
        {
            Vector256<float> nextPart = GetComponent(next, shift), part = GetComponent(own, shift);
            part += (nextPart - part) * toNext + (GetComponent(second, shift) - nextPart) * toSecond;
            part += (GetComponent(side, shift) - part) * toSide + Vector256.Create(0.5f);
            part = Vector256.Min(Vector256.Max(part, Vector256<float>.Zero), Vector256.Create(255f));
            mixed |= Vector256.ConvertToInt32(part).AsUInt32() << shift;
        }
        // Use the result only for pixels at an edge.
        Vector256<uint> bits = Vector256.Create(1u, 2, 4, 8, 16, 32, 64, 128);
        return Vector256.ConditionalSelect(Vector256.Equals(Vector256.Create(edges) & bits, bits), mixed, own);
    }

    /// <summary>Converts the brightness of 8 pixels to floats.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<float> ToFloats(byte* brightness)
    {
        Vector128<ushort> words = Vector128.WidenLower(Vector128.CreateScalarUnsafe(*(ulong*)brightness).AsByte());
        return Vector256.ConvertToSingle(Vector256.WidenLower(words.ToVector256Unsafe()).AsInt32());
    }

    /// <summary>Returns the average of each of the four bytes, without a carry into the next byte.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<uint> GetAverage(uint* one, uint* other)
    {
        Vector256<uint> a = Vector256.Load(one), b = Vector256.Load(other);
        return (a | b) - ((a ^ b) >> 1 & Vector256.Create(0x7F7F7F7Fu));
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<float> GetComponent(Vector256<uint> color, int shift) =>
        Vector256.ConvertToSingle((color >> shift & Vector256.Create(0xFFu)).AsInt32());

    private sealed class Worker : IThreadPoolWorkItem
    {
        public void Execute() => SmoothStrips();
    }
}
