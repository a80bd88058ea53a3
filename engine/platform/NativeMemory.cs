using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// Settings for the native memory of the process on Linux. If the processor draws the graphics, all textures are in
/// this memory. By default the C library begins to keep large freed blocks for later use. Each change of the window's
/// size would then leave hundreds of MB unused.
/// </summary>
internal static partial class NativeMemory
{
    /// <summary>
    /// The numbers of two settings of the C library: how much freed memory it may keep, and from which size on a block
    /// is returned to the system as soon as it is freed.
    /// </summary>
    private const int TRIM_THRESHOLD = -1, LARGE_BLOCK_THRESHOLD = -3;

    /// <summary>
    /// Returns the bytes in use, and the bytes that the C library keeps for later. Only the first number is a sign of a
    /// memory leak.
    /// </summary>
    public static (long Used, long Kept) Measure()
    {
        if (!OperatingSystem.IsLinux())
            return default;
        MemoryInfo memory = mallinfo2();
        return ((long)(memory.Used + memory.InLargeBlocks), (long)memory.Free);
    }

    /// <summary>
    /// Sets the limits: blocks of 1 MB or more are returned to the system when they are freed, and at most 16 MB of
    /// other freed memory are kept.
    /// </summary>
    public static void LimitCachedMemory()
    {
        const int MEGABYTE = 1 << 20;
        if (!OperatingSystem.IsLinux())
            return;
        try
        {
            _ = mallopt(LARGE_BLOCK_THRESHOLD, MEGABYTE);
            _ = mallopt(TRIM_THRESHOLD, 16 * MEGABYTE);
        }
        catch (Exception e) when (e is DllNotFoundException or EntryPointNotFoundException)
        {
            // Another C library manages its memory differently and has no such settings.
        }
    }

    [LibraryImport("libc")]
    private static partial int mallopt(int limit, int bytes);

    [LibraryImport("libc")]
    private static partial MemoryInfo mallinfo2();

    /// <summary>The result of mallinfo2. Its fields have the C library's order; unused ones are left out.</summary>
    [StructLayout(LayoutKind.Explicit, Size = 10 * 8)]
    private struct MemoryInfo
    {
        [FieldOffset(4 * 8)] public nuint InLargeBlocks;
        [FieldOffset(7 * 8)] public nuint Used;
        [FieldOffset(8 * 8)] public nuint Free;
    }
}
