using System.Runtime.InteropServices;
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>Puts a test's functions into the place of those that a loaded library calls in others. Reads those of x64 Linux.</summary>
internal sealed unsafe partial class DriverCalls : IDisposable
{
    private const int NOW = 2, ONLY_LOADED = 4, READ_AND_WRITE = 3, PAGE = 4096, SYMBOL_SIZE = 24;
    private const long CALLS_SIZE = 2, STRINGS = 5, SYMBOLS = 6, DATA = 7, DATA_SIZE = 8, CALLS = 23;

    private readonly Dictionary<long, long> mParts = [];
    private readonly List<(nint Place, nint Before)> mReplaced = [];
    private readonly nint mStart;

    private DriverCalls(Library* library)
    {
        mStart = library->Start;
        for (long* part = library->Parts; part[0] != 0; part += 2)
            mParts[part[0]] = part[1];
    }

    /// <summary>Of the loaded libraries the one with this in its path; null where there is none.</summary>
    public static DriverCalls? Of(string name)
    {
        if (!OperatingSystem.IsLinux() || RuntimeInformation.ProcessArchitecture != Architecture.X64)
            return null;
        string? line = File.ReadLines("/proc/self/maps").FirstOrDefault(line => line.Contains(name));
        return line is null ? null : new((Library*)dlopen(line[line.IndexOf('/')..], NOW | ONLY_LOADED));
    }

    /// <param name="before">What it called before. The driver's threads may need it as soon as it is replaced.</param>
    public void Replace(string function, nint replacement, out nint before)
    {
        before = 0;
        foreach ((long list, long size) in ((long, long)[])[(DATA, DATA_SIZE), (CALLS, CALLS_SIZE)])
            for (long* at = (long*)mParts[list], end = at + mParts[size] / sizeof(long); at < end; at += 3)
            {
                uint name = *(uint*)(mParts[SYMBOLS] + SYMBOL_SIZE * (at[1] >> 32));
                if (name == 0 || Marshal.PtrToStringUTF8((nint)mParts[STRINGS] + (nint)name) != function)
                    continue;
                nint place = mStart + (nint)at[0];
                before = *(nint*)place;
                mReplaced.Add((place, before));
                Write(place, replacement);
            }
    }

    public void Dispose()
    {
        foreach ((nint place, nint before) in mReplaced)
            Write(place, before);
    }

    private static void Write(nint place, nint value)
    {
        Assert.Equal(0, mprotect(place & -PAGE, PAGE, READ_AND_WRITE));
        *(nint*)place = value;
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint dlopen(string path, int flags);

    [LibraryImport("libc")]
    private static partial int mprotect(nint start, nint size, int access);

    /// <summary>What the system's loader knows of one, as far as it is of use here.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private struct Library
    {
        public nint Start, Name;
        public long* Parts;
    }
}
