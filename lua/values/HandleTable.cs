using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;

namespace Lua;

/// <summary>
/// The .NET objects that scripts use. A handle is the value that stands for such an object in Lua. Each object has only
/// one handle at a time, so scripts can compare objects and use them as table keys. A handle keeps its object alive,
/// except for destroyed engine objects. Their listeners may be script functions that use the same handle. If the handle
/// kept the object alive, neither garbage collector could ever release the two.
/// </summary>
internal sealed unsafe class HandleTable
{
    private const int CHECKS_PER_CALL = 256;

    private readonly Dictionary<object, int> mSlotsOfObjects = new(ReferenceEqualityComparer.Instance);
    /// <summary>The slots of engine objects, by the IDs of these objects.</summary>
    private readonly Dictionary<int, int> mSlotsOfEngineObjects = [];
    /// <summary>A reference to the Lua table that contains the handle for each slot.</summary>
    private readonly int mHandles;
    private Slot[] mSlots = new Slot[256];
    /// <summary>The number of slots that are in use or free again. The slots after them have never been used.</summary>
    private int mUsedSlots;
    /// <summary>The first free slot among the used ones; -1 if there is none.</summary>
    private int mFirstFree = -1;
    /// <summary>The last slot that <see cref="ReleaseDestroyedObjects"/> has checked.</summary>
    private int mLastCheck;

    /// <summary>
    /// Creates the Lua table with all handles. It refers to them weakly, so that Lua can collect handles that no script
    /// uses any more.
    /// </summary>
    public HandleTable(nint main)
    {
        Native.lua_createtable(main, 0, 0);
        Native.lua_createtable(main, 0, 1);
        Values.PushText(main, "__mode");
        Values.PushText(main, "v");
        Native.lua_rawset(main, -3);
        Native.lua_setmetatable(main, -2);
        mHandles = Native.luaL_ref(main, Native.REGISTRY);
    }

    /// <summary>
    /// The entry of an object in this table. Free entries form a linked list through <see cref="NextFree"/>.
    /// </summary>
    private struct Slot
    {
        /// <summary>The object. It is a weak reference if the object is a destroyed engine object.</summary>
        public object? Target;
        public int NextFree;
        /// <summary>The ID of an engine object; 0 for other objects.</summary>
        public int InstanceId;
    }

    public int Count { get; private set; }

    /// <summary>Pushes the handle of an object onto the stack, and creates it if there is none.</summary>
    public void Push(nint L, object target)
    {
        // The comments show the end of Lua's stack after each step. First: [table of handles].
        Native.lua_rawgeti(L, Native.REGISTRY, mHandles);
        int id = target is EngineObject engineObject ? engineObject.InstanceId : 0;
        bool hasSlot = id != 0
            ? mSlotsOfEngineObjects.TryGetValue(id, out int slot)
            : mSlotsOfObjects.TryGetValue(target, out slot);
        // If there is a slot: [table, handle]. When Lua is about to collect a handle, it removes the handle from the table,
        // and the stack has nil in its place. The object then needs a new handle, even if the old one hasn't been released
        // yet.
        bool hasHandle = hasSlot && Native.lua_rawgeti(L, -1, slot) == LuaKind.Handle;
        if (!hasHandle)
        {
            // Remove the nil: [table].
            if (hasSlot)
                Native.Pop(L, 1);
            slot = Add(target, id);
            // [table, handle]
            PushNewHandle(L, target.GetType(), slot);
            // Store a copy of the handle in the table: [table, handle, handle], and then [table, handle] again.
            Native.lua_pushvalue(L, -1);
            Native.lua_rawseti(L, -3, slot);
        }

        // Remove the table: [handle].
        Native.Remove(L, -2);
    }

    /// <summary>Returns the object of the handle at an index; null for any other value.</summary>
    public object? Get(nint L, int index)
    {
        HandleHead* head = HandleHead.Find(L, index);
        if (head == null || head->Slot < 0)
            return null;
        object? target = mSlots[head->Slot].Target;
        return target is WeakReference weak ? GetTargetOrThrow(head, weak) : target;
    }

    public bool IsDestroyed(nint L, int index)
    {
        HandleHead* head = HandleHead.Find(L, index);
        return head != null && head->Slot >= 0
            && mSlots[head->Slot].Target is WeakReference or EngineObject { IsDestroyed: true };
    }

    /// <summary>Replaces the structure to which a handle refers.</summary>
    public void Replace(nint L, int index, object target)
    {
        HandleHead* head = HandleHead.Find(L, index);
        ref Slot slot = ref mSlots[head->Slot];
        mSlotsOfObjects.Remove(slot.Target!);
        mSlotsOfObjects[target] = head->Slot;
        slot.Target = target;
    }

    /// <summary>Removes the handle that is the first argument. Lua calls this when it collects a handle.</summary>
    public void Release(nint L)
    {
        HandleHead* head = HandleHead.Find(L, 1);
        if (head == null || head->Slot < 0)
            return;
        int index = head->Slot;
        head->Slot = -1;
        ref Slot slot = ref mSlots[index];
        // The object may already have a new handle. In this case the dictionary refers to the new handle's entry and
        // stays as it is.
        if (slot.InstanceId != 0)
        {
            if (mSlotsOfEngineObjects.GetValueOrDefault(slot.InstanceId, -1) == index)
                mSlotsOfEngineObjects.Remove(slot.InstanceId);
        }
        else if (mSlotsOfObjects.GetValueOrDefault(slot.Target!, -1) == index)
        {
            mSlotsOfObjects.Remove(slot.Target!);
        }

        slot = new Slot { NextFree = mFirstFree };
        mFirstFree = index;
        Count--;
    }

    /// <summary>
    /// Releases destroyed engine objects, so that they can be collected as garbage. Each call only checks some of the
    /// handles.
    /// </summary>
    public void ReleaseDestroyedObjects()
    {
        int checks = Math.Min(CHECKS_PER_CALL, mUsedSlots);
        for (int i = 0; i < checks; i++)
        {
            mLastCheck++;
            if (mLastCheck >= mUsedSlots)
                mLastCheck = 0;
            ref Slot slot = ref mSlots[mLastCheck];
            // Scripts may still have the handle, but it no longer keeps the destroyed object in memory.
            if (slot.InstanceId != 0 && slot.Target is EngineObject { IsDestroyed: true })
                slot.Target = new WeakReference(slot.Target);
        }
    }

    public void Clear()
    {
        mSlotsOfObjects.Clear();
        mSlotsOfEngineObjects.Clear();
        mSlots = [];
        mUsedSlots = 0;
        Count = 0;
    }

    private static object GetTargetOrThrow(HandleHead* head, WeakReference weak) =>
        weak.Target ?? throw new LuaArgumentException($"this {ScriptClass.Get(head->Class).Name} has been destroyed");

    private static void PushNewHandle(nint L, Type type, int slot)
    {
        ScriptClass known = ScriptClass.Get(type);
        LuaMachine machine = LuaMachine.FromState(L);
        var head = (HandleHead*)Native.lua_newuserdata(L, (nuint)sizeof(HandleHead));
        *head = new HandleHead(known.Number, slot);
        machine.PushMetatable(L, known);
        Native.lua_setmetatable(L, -2);
    }

    private int Add(object target, int id)
    {
        int index = mFirstFree;
        if (index >= 0)
        {
            mFirstFree = mSlots[index].NextFree;
        }
        else
        {
            if (mUsedSlots == mSlots.Length)
                Array.Resize(ref mSlots, 2 * mUsedSlots);
            index = mUsedSlots;
            mUsedSlots++;
        }

        mSlots[index] = new Slot { Target = target, InstanceId = id };
        if (id != 0)
            mSlotsOfEngineObjects[id] = index;
        else
            mSlotsOfObjects[target] = index;
        Count++;
        return index;
    }
}
