using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Lua;

/// <summary>
/// What the machine's memory of a handle begins with. Plain structures, such as vectors, lie right behind it and have
/// no slot; of all else it is the slot that counts.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
internal unsafe struct HandleHead(int type, int slot)
{
    /// <summary>Tells our memory from that of other libraries.</summary>
    private const long MARK = 0x4b65_7374_7275_6e21;

    private readonly long mMark = MARK;
    public readonly int Class = type;
    public int Slot = slot;

    /// <summary>Null when the value at an index is nothing of ours.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static HandleHead* At(nint L, int index)
    {
        // Of a plain pointer, which gives its address too, the length is 0.
        var head = (HandleHead*)Native.lua_touserdata(L, index);
        bool isOurs = head != null && Native.lua_rawlen(L, index) >= (nuint)sizeof(HandleHead) && head->mMark == MARK;
        return isOurs ? head : null;
    }
}
