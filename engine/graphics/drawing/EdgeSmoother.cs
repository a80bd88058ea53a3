using System.Runtime.CompilerServices;
using System.Runtime.Intrinsics;

namespace Engine;

/// <summary>
/// Smoothes the edges of a finished picture where a processor draws: a pixel beside one is mixed with others along it. All cores
/// take 32 pixels at a time, and pass quickly over those without an edge, which a shader couldn't.
/// </summary>
internal static unsafe class EdgeSmoother
{
    private const int AT_ONCE = 32;
    /// <summary>Rows that a core takes at a time.</summary>
    private const int ROWS = 16;
    /// <summary>What lies beside the picture's first and last pixels, and is looked at with them.</summary>
    private const int MARGIN = AT_ONCE;

    private static readonly Worker mWorker = new();
    private static uint[] mPixels = [], mSmoothed = [];
    private static byte[] mLight = [];
    private static int mWidth, mHeight, mLeft;
    /// <summary>
    /// Strips that nobody has taken yet, and none or less while there is nothing to do. That alone tells whether one has got a
    /// strip: whoever is held up here for a while may find the next picture, which can be higher.
    /// </summary>
    private static int mToTake;

    /// <summary>Changes a picture with 8 bits for each colour; others stay as they are.</summary>
    public static void Smooth(GpuTarget picture)
    {
        (int width, int height) = (picture.Width, picture.Height);
        if (width < AT_ONCE || picture.IsHighRange)
            return;
        int size = width * height + 2 * MARGIN;
        if (mPixels.Length < size)
            (mPixels, mSmoothed, mLight) = (new uint[size], new uint[size], new byte[size]);
        picture.Read(mPixels.AsSpan(MARGIN));

        int strips = (height + ROWS - 1) / ROWS;
        (mWidth, mHeight, mLeft) = (width, height, strips);
        Volatile.Write(ref mToTake, strips);
        for (int i = 1; i < Environment.ProcessorCount; i++)
            ThreadPool.UnsafeQueueUserWorkItem(mWorker, preferLocal: false);
        Work();
        var wait = new SpinWait();
        while (Volatile.Read(ref mLeft) > 0)
            wait.SpinOnce(sleep1Threshold: -1);
        picture.Write(mSmoothed.AsSpan(MARGIN));
    }

    private static void Work()
    {
        while (Interlocked.Decrement(ref mToTake) is >= 0 and var strip)
        {
            int first = strip * ROWS, end = Math.Min(first + ROWS, mHeight);
            // Neighbours both work out the rows where they meet, with the same result.
            for (int y = Math.Max(first - 1, 0); y < Math.Min(end + 1, mHeight); y++)
                FindLight(y);
            for (int y = first; y < end; y++)
                SmoothRow(y);
            Interlocked.Decrement(ref mLeft);
        }
    }

    /// <summary>How bright each pixel is: 0.3 of its red, 0.6 of its green and 0.1 of its blue.</summary>
    private static void FindLight(int y)
    {
        int row = MARGIN + y * mWidth;
        fixed (uint* pixels = &mPixels[row])
        fixed (byte* light = &mLight[row])
            for (int x = 0; x < mWidth; x += AT_ONCE)
            {
                int at = Math.Min(x, mWidth - AT_ONCE);
                Vector256<ushort> first = Vector256.Narrow(LightOf(pixels + at), LightOf(pixels + at + 8));
                Vector256<ushort> second = Vector256.Narrow(LightOf(pixels + at + 16), LightOf(pixels + at + 24));
                Vector256.Narrow(first, second).Store(light + at);
            }
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<uint> LightOf(uint* pixels)
    {
        const uint BLUE_AND_RED = 25 | 77 << 16, GREEN = 154;
        Vector256<uint> color = Vector256.Load(pixels), bytes = Vector256.Create(0x00FF00FFu);
        Vector256<ushort> parts = (color & bytes).AsUInt16() * Vector256.Create(BLUE_AND_RED).AsUInt16()
            + (color >> 8 & bytes).AsUInt16() * Vector256.Create(GREEN).AsUInt16();
        return (parts.AsUInt32() + (parts.AsUInt32() >> 16) & Vector256.Create(0xFFFFu)) >> 8;
    }

    private static void SmoothRow(int y)
    {
        int width = mWidth, row = MARGIN + y * width;
        int below = y > 0 ? -width : 0, above = y < mHeight - 1 ? width : 0;
        int below2 = y > 1 ? -2 * width : below, above2 = y < mHeight - 2 ? 2 * width : above;
        fixed (uint* pixels = &mPixels[row], smoothed = &mSmoothed[row])
        fixed (byte* light = &mLight[row])
            for (int x = 0; x < width; x += AT_ONCE)
            {
                int at = Math.Min(x, width - AT_ONCE);
                uint edges = EdgesAt(light + at, below, above);
                // Beside the picture's outermost pixels lie those of other rows.
                if (at == 0)
                    edges &= ~0u << 2;
                if (at == width - AT_ONCE)
                    edges &= ~0u >> 2;
                for (int i = 0; i < AT_ONCE; i += 8, edges >>= 8)
                {
                    uint* from = pixels + at + i;
                    Vector256<uint> own = Vector256.Load(from);
                    if ((edges & 0xFF) != 0)
                        own = Mix(own, from, light + at + i, edges, below, above, below2, above2);
                    own.Store(smoothed + at + i);
                }
            }
    }

    /// <summary>A bit for each of 32 pixels: whether it differs much from one beside it.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static uint EdgesAt(byte* light, int below, int above)
    {
        Vector256<byte> own = Vector256.Load(light), left = Vector256.Load(light - 1), right = Vector256.Load(light + 1);
        Vector256<byte> down = Vector256.Load(light + below), up = Vector256.Load(light + above);
        Vector256<byte> least = Vector256.Min(Vector256.Min(Vector256.Min(left, right), Vector256.Min(down, up)), own);
        Vector256<byte> most = Vector256.Max(Vector256.Max(Vector256.Max(left, right), Vector256.Max(down, up)), own);
        // By a sixth of the brighter one, and by no less than 6 % of white.
        Vector256<byte> sixth = (most.AsUInt16() >> 3).AsByte() & Vector256.Create((byte)0x1F);
        sixth += (most.AsUInt16() >> 5).AsByte() & Vector256.Create((byte)0x07);
        return Vector256.GreaterThan(most - least, Vector256.Max(sixth, Vector256.Create((byte)15))).ExtractMostSignificantBits();
    }

    /// <summary>
    /// The flatter an edge lies, the longer its steps are: mixed is what lies up to 1.6 pixels away to both sides, and so much
    /// less across.
    /// </summary>
    private static Vector256<uint> Mix(
        Vector256<uint> own, uint* at, byte* light, uint edges, int below, int above, int below2, int above2)
    {
        Vector256<float> left = Widen(light - 1), right = Widen(light + 1), down = Widen(light + below), up = Widen(light + above);
        Vector256<float> changeX = Vector256.Abs(left - right), changeY = Vector256.Abs(down - up);
        Vector256<float> across = Vector256.Min(changeX, changeY);
        Vector256<float> slope = Vector256.Create(0.4f) / (across + (left + right + down + up) * 0.03f + Vector256.Create(2f));
        Vector256<float> reach = Vector256.Min(Vector256.Max(changeX, changeY) * slope, Vector256.Create(1.6f));
        Vector256<float> toNext = Vector256.Min(reach, Vector256<float>.One);
        Vector256<float> toSecond = reach - toNext, toSide = across * slope;

        Vector256<uint> isLevel = Vector256.GreaterThan(changeY, changeX).AsUInt32();
        Vector256<uint> x = Mean(at - 1, at + 1), y = Mean(at + below, at + above);
        Vector256<uint> next = Vector256.ConditionalSelect(isLevel, x, y), side = Vector256.ConditionalSelect(isLevel, y, x);
        Vector256<uint> second = Vector256.ConditionalSelect(isLevel, Mean(at - 2, at + 2), Mean(at + below2, at + above2));

        Vector256<uint> mixed = own & Vector256.Create(0xFF000000u);
        for (int shift = 0; shift < 24; shift += 8)
        {
            Vector256<float> nextPart = Part(next, shift), part = Part(own, shift);
            part += (nextPart - part) * toNext + (Part(second, shift) - nextPart) * toSecond;
            part += (Part(side, shift) - part) * toSide + Vector256.Create(0.5f);
            part = Vector256.Min(Vector256.Max(part, Vector256<float>.Zero), Vector256.Create(255f));
            mixed |= Vector256.ConvertToInt32(part).AsUInt32() << shift;
        }
        Vector256<uint> bits = Vector256.Create(1u, 2, 4, 8, 16, 32, 64, 128);
        return Vector256.ConditionalSelect(Vector256.Equals(Vector256.Create(edges) & bits, bits), mixed, own);
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<float> Widen(byte* light)
    {
        Vector128<ushort> words = Vector128.WidenLower(Vector128.CreateScalarUnsafe(*(ulong*)light).AsByte());
        return Vector256.ConvertToSingle(Vector256.WidenLower(words.ToVector256Unsafe()).AsInt32());
    }

    /// <summary>Of each of the four bytes, without carrying into the next one.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<uint> Mean(uint* one, uint* other)
    {
        Vector256<uint> a = Vector256.Load(one), b = Vector256.Load(other);
        return (a | b) - ((a ^ b) >> 1 & Vector256.Create(0x7F7F7F7Fu));
    }

    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    private static Vector256<float> Part(Vector256<uint> color, int shift) =>
        Vector256.ConvertToSingle((color >> shift & Vector256.Create(0xFFu)).AsInt32());

    private sealed class Worker : IThreadPoolWorkItem
    {
        public void Execute() => Work();
    }
}
