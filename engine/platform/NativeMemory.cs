using System.Runtime.InteropServices;

namespace Engine;

/// <summary>
/// What the C library does with freed memory. Where the processor draws, all pictures lie there. Of its own accord it soon keeps
/// the place of large ones too, and a window that is dragged to another size leaves hundreds of MB of gaps behind.
/// </summary>
internal static partial class NativeMemory
{
    /// <summary>The numbers by which it knows the two limits.</summary>
    private const int MOST_KEPT = -1, LARGE = -3;

    /// <summary>Bytes in use, and bytes that it keeps for later, for measurements. Only the first tell of a leak.</summary>
    public static (long Used, long Kept) Measure()
    {
        if (!OperatingSystem.IsLinux())
            return default;
        Amounts now = mallinfo2();
        return ((long)(now.Used + now.InLargePieces), (long)now.Free);
    }

    /// <summary>Pieces of 1 MB and more go back to the system at once; of the rest it may keep 16 MB.</summary>
    public static void ReturnLargePieces()
    {
        if (!OperatingSystem.IsLinux())
            return;
        try
        {
            _ = mallopt(LARGE, 1 << 20);
            _ = mallopt(MOST_KEPT, 16 << 20);
        }
        catch (Exception e) when (e is DllNotFoundException or EntryPointNotFoundException)
        {
            // Another C library, with ways of its own.
        }
    }

    [LibraryImport("libc")]
    private static partial int mallopt(int limit, int bytes);

    [LibraryImport("libc")]
    private static partial Amounts mallinfo2();

    /// <summary>In the C library's order; what has no use here has no name.</summary>
    [StructLayout(LayoutKind.Explicit, Size = 10 * 8)]
    private struct Amounts
    {
        [FieldOffset(4 * 8)] public nuint InLargePieces;
        [FieldOffset(7 * 8)] public nuint Used;
        [FieldOffset(8 * 8)] public nuint Free;
    }
}
