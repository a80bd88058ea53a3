using System.Runtime.InteropServices;
using Xunit;

namespace Engine.Tests.Graphics;

/// <summary>
/// Makes a loaded library call other functions than those that it has imported. Works only on Linux with x64, because it
/// changes the library's tables in memory. Disposing the object restores the tables.
/// </summary>
internal sealed unsafe partial class ImportReplacer : IDisposable
{
    // Flags for dlopen and mprotect.
    private const int RTLD_NOW = 2, RTLD_NOLOAD = 4, PROT_READ_AND_WRITE = 3;
    private const int PAGE_SIZE = 4096;
    /// <summary>The size of an entry in the table of symbols, in bytes.</summary>
    private const int SYMBOL_SIZE = 24;
    /// <summary>The number of values in each entry that says where the address of a function must be written.</summary>
    private const int RELOCATION_LENGTH = 3;
    /// <summary>Keys in the library's "dynamic section" for the addresses of its tables and their sizes in bytes.</summary>
    private const long STRINGS = 5, SYMBOLS = 6, DATA_RELOCATIONS = 7, DATA_RELOCATIONS_SIZE = 8,
        CALL_RELOCATIONS = 23, CALL_RELOCATIONS_SIZE = 2;

    private readonly Dictionary<long, long> mTables = [];
    private readonly List<(nint Address, nint Original)> mReplaced = [];
    private readonly nint mStart;

    private ImportReplacer(LoadedLibrary* library)
    {
        mStart = library->Start;
        for (long* entry = library->DynamicSection; entry[0] != 0; entry += 2)
            mTables[entry[0]] = entry[1];
    }

    /// <summary>Finds the loaded library whose path contains a name. Returns null if there is none.</summary>
    public static ImportReplacer? TryCreate(string name)
    {
        if (!OperatingSystem.IsLinux() || RuntimeInformation.ProcessArchitecture != Architecture.X64)
            return null;
        string? line = File.ReadLines("/proc/self/maps").FirstOrDefault(line => line.Contains(name));
        if (line is null)
            return null;
        string path = line[line.IndexOf('/')..];
        return new((LoadedLibrary*)dlopen(path, RTLD_NOW | RTLD_NOLOAD));
    }

    /// <param name="original">
    /// The address of the function that the library called before; 0 if it doesn't import the function. This is an output
    /// parameter, because other threads may call the replacement, which needs the address, before this method returns.
    /// </param>
    public void Replace(string function, nint replacement, out nint original)
    {
        original = 0;
        foreach ((long table, long tableSize) in
            ((long, long)[])[(DATA_RELOCATIONS, DATA_RELOCATIONS_SIZE), (CALL_RELOCATIONS, CALL_RELOCATIONS_SIZE)])
        {
            long* start = (long*)mTables[table], end = start + mTables[tableSize] / sizeof(long);
            for (long* relocation = start; relocation < end; relocation += RELOCATION_LENGTH)
            {
                long symbolIndex = relocation[1] >> 32;
                uint nameOffset = *(uint*)(mTables[SYMBOLS] + SYMBOL_SIZE * symbolIndex);
                if (nameOffset == 0 || Marshal.PtrToStringUTF8((nint)mTables[STRINGS] + (nint)nameOffset) != function)
                    continue;
                nint address = mStart + (nint)relocation[0];
                original = *(nint*)address;
                mReplaced.Add((address, original));
                Write(address, replacement);
            }
        }
    }

    public void Dispose()
    {
        foreach ((nint address, nint original) in mReplaced)
            Write(address, original);
    }

    private static void Write(nint address, nint value)
    {
        Assert.Equal(0, mprotect(address & -PAGE_SIZE, PAGE_SIZE, PROT_READ_AND_WRITE));
        *(nint*)address = value;
    }

    [LibraryImport("libc", StringMarshalling = StringMarshalling.Utf8)]
    private static partial nint dlopen(string path, int flags);

    [LibraryImport("libc")]
    private static partial int mprotect(nint start, nint size, int access);

    /// <summary>The beginning of the structure that dlopen returns.</summary>
    [StructLayout(LayoutKind.Sequential)]
    private struct LoadedLibrary
    {
        public nint Start, Name;
        public long* DynamicSection;
    }
}
