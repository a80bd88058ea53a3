using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;

namespace Lua;

/// <summary>
/// The first part of each userdata value that this project creates in Lua. Userdata is Lua's type for native memory. If
/// the value is a plain structure, such as a vector, the structure follows directly after this part, and
/// <see cref="Slot"/> is -1. For all other objects, the slot is their index in <see cref="HandleTable"/>.
/// </summary>
[StructLayout(LayoutKind.Sequential)]
internal unsafe struct HandleHead(int type, int slot)
{
    /// <summary>A number that distinguishes our userdata from that of other libraries.</summary>
    private const long OWN_MARK = 0x4b65_7374_7275_6e21;

    private readonly long mMark = OWN_MARK;
    public readonly int Class = type;
    public int Slot = slot;

    /// <summary>Returns the head of the value at an index; null if the value isn't userdata of this project.</summary>
    [MethodImpl(MethodImplOptions.AggressiveInlining)]
    public static HandleHead* Find(nint L, int index)
    {
        // For a light userdata, which is only a pointer, Lua returns an address too, but the length is 0.
        var head = (HandleHead*)Native.lua_touserdata(L, index);
        bool isOurs = head != null && Native.lua_rawlen(L, index) >= (nuint)sizeof(HandleHead) && head->mMark == OWN_MARK;
        return isOurs ? head : null;
    }
}
