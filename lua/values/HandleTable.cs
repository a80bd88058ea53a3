using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Engine;

namespace Lua;

/// <summary>
/// The objects that scripts hold. Each has one handle at a time, so that scripts can compare them and use them as keys.
/// The handle keeps its object alive, except for engine objects that have been destroyed: their listeners may well be
/// script functions that hold the handle, and the two garbage collectors would never see through that circle.
/// </summary>
internal sealed unsafe class HandleTable
{
    private const int CHECKS_A_FRAME = 256;

    private readonly Dictionary<object, int> mSlotsOfObjects = new(ReferenceEqualityComparer.Instance);
    private readonly Dictionary<int, int> mSlotsOfEngineObjects = [];
    private readonly int mHandles;
    private Slot[] mSlots = new Slot[256];
    private int mUsed;
    private int mFirstFree = -1;
    private int mNextCheck;

    /// <summary>
    /// Makes the scripts' side of the table, from which the machine drops handles that scripts forgot.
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

    private struct Slot
    {
        /// <summary>The object, or a weak reference to a destroyed one.</summary>
        public object? Target;
        public int NextFree;
        /// <summary>Of an engine object, and 0 for others.</summary>
        public int InstanceId;
    }

    public int Count { get; private set; }

    public void Push(nint L, object target)
    {
        Native.lua_rawgeti(L, Native.REGISTRY, mHandles);
        int id = target is EngineObject engineObject ? engineObject.InstanceId : 0;
        bool known = id != 0
            ? mSlotsOfEngineObjects.TryGetValue(id, out int slot) : mSlotsOfObjects.TryGetValue(target, out slot);
        // A handle that is about to be released isn't there any more.
        if (!known || Native.lua_rawgeti(L, -1, slot) != LuaKind.Handle)
        {
            if (known)
                Native.Pop(L, 1);
            slot = Add(target, id);
            PushNew(L, target.GetType(), slot);
            Native.lua_pushvalue(L, -1);
            Native.lua_rawseti(L, -3, slot);
        }

        Native.Remove(L, -2);
    }

    /// <summary>The object behind a handle; null for anything else.</summary>
    public object? Get(nint L, int index)
    {
        HandleHead* head = HandleHead.At(L, index);
        if (head == null || head->Slot < 0)
            return null;
        object? target = mSlots[head->Slot].Target;
        return target is WeakReference weak ? GetDestroyed(head, weak) : target;
    }

    public bool IsDestroyed(nint L, int index)
    {
        HandleHead* head = HandleHead.At(L, index);
        return head != null && head->Slot >= 0
            && mSlots[head->Slot].Target is WeakReference or EngineObject { IsDestroyed: true };
    }

    /// <summary>Puts another copy of a structure behind its handle.</summary>
    public void Replace(nint L, int index, object target)
    {
        HandleHead* head = HandleHead.At(L, index);
        ref Slot slot = ref mSlots[head->Slot];
        mSlotsOfObjects.Remove(slot.Target!);
        mSlotsOfObjects[target] = head->Slot;
        slot.Target = target;
    }

    /// <summary>The machine collects the handle that is its first argument.</summary>
    public void Release(nint L)
    {
        HandleHead* head = HandleHead.At(L, 1);
        if (head == null || head->Slot < 0)
            return;
        int index = head->Slot;
        head->Slot = -1;
        ref Slot slot = ref mSlots[index];
        // The object may have got a new handle since.
        if (slot.InstanceId != 0)
        {
            if (mSlotsOfEngineObjects.GetValueOrDefault(slot.InstanceId, -1) == index)
                mSlotsOfEngineObjects.Remove(slot.InstanceId);
        }
        else if (mSlotsOfObjects.GetValueOrDefault(slot.Target!, -1) == index)
            mSlotsOfObjects.Remove(slot.Target!);

        slot = new Slot { NextFree = mFirstFree };
        mFirstFree = index;
        Count--;
    }

    /// <summary>Looks at some handles each frame, and weakens those of destroyed engine objects.</summary>
    public void LetGoOfDestroyed()
    {
        for (int i = Math.Min(CHECKS_A_FRAME, mUsed); i > 0; i--)
        {
            mNextCheck = mNextCheck + 1 < mUsed ? mNextCheck + 1 : 0;
            ref Slot slot = ref mSlots[mNextCheck];
            if (slot.InstanceId != 0 && slot.Target is EngineObject { IsDestroyed: true })
                slot.Target = new WeakReference(slot.Target);
        }
    }

    public void Clear()
    {
        mSlotsOfObjects.Clear();
        mSlotsOfEngineObjects.Clear();
        mSlots = [];
        mUsed = Count = 0;
    }

    private static object GetDestroyed(HandleHead* head, WeakReference weak) =>
        weak.Target ?? throw new LuaArgumentException($"this {ScriptClass.Get(head->Class).Name} has been destroyed");

    private static void PushNew(nint L, Type type, int slot)
    {
        ScriptClass known = ScriptClass.Of(type);
        LuaMachine machine = LuaMachine.Of(L);
        var head = (HandleHead*)Native.lua_newuserdata(L, (nuint)sizeof(HandleHead));
        *head = new HandleHead(known.Number, slot);
        machine.PushMetatable(L, known);
        Native.lua_setmetatable(L, -2);
    }

    private int Add(object target, int id)
    {
        int index = mFirstFree;
        if (index >= 0)
            mFirstFree = mSlots[index].NextFree;
        else
        {
            if (mUsed == mSlots.Length)
                Array.Resize(ref mSlots, 2 * mUsed);
            index = mUsed++;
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
