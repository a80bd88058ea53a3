/*
 * Checks when objects and functions shared between Lua scripts and .NET are released, mainly by
 * comparing the machine's HandleCount and ReferenceCount before and after collections. Tests that
 * need garbage create it in methods that aren't inlined, then call Settle to run both collectors
 * in turn before they count again. The last tests cover a machine that its own script closes, and
 * the loading of modules. Sample.Last is static, so it outlives a single test and its machine.
 */
using System.Runtime.CompilerServices;
using Engine;

namespace Lua.Tests;

public class LifeTests : ScriptTest
{
    [Fact]
    public void What_scripts_forget_is_let_go()
    {
        Sample.Last = null;
        mMachine.Run("for i = 1, 1000 do local s = Test.Sample('x') end");
        mMachine.CollectGarbage();
        // The loop creates 1000 objects. The range leaves room for a few handles that are still in
        // use, but not for one per iteration.
        Assert.InRange(mMachine.HandleCount, 0, 10);

        var kept = new Sample();
        Sample.Last = kept;
        mMachine.Run("held = Test.Sample.Last");
        mMachine.CollectGarbage();
        // If the collection had released the handle, Lua would get another one for the same
        // object, and the comparison would be false.
        Assert.True(Ask<bool>("Test.Sample.Last == held"));
    }

    [Fact]
    public void Numbers_truth_values_and_known_objects_cross_without_garbage()
    {
        using LuaTable globals = mMachine.GetGlobals();
        globals["thing"] = Sample.Last = new Sample();
        mMachine.Run("""
            function cross(number, part, truth, object)
                thing.Count = number + thing.Fixed
                thing.Mood = Test.Mood.Wild
                same = truth and object == thing and Test.Sample.Last == object and Test.Sample.Add(number, 2) > part
            end
            """);
        using LuaFunction cross = globals.Get<LuaFunction>("cross");
        // The first calls compile code, which may allocate, so they have to come before the
        // measurement.
        Cross(100);
        long before = GC.GetAllocatedBytesForCurrentThread();
        Cross(1000);
        Assert.Equal(before, GC.GetAllocatedBytesForCurrentThread());
        // Each call overwrites this global, so it tells about the last one: i is 999, and Add
        // fills in its default of 100, so 999 + 2 + 100 = 1101 is greater than 0.5.
        Assert.True(globals.Get<bool>("same"));

        void Cross(int times)
        {
            for (int i = 0; i < times; i++)
                cross.Call(i, 0.5f, true, Sample.Last);
        }
    }

    [Fact]
    public void What_the_client_forgets_is_let_go()
    {
        int before = mMachine.ReferenceCount;
        AddListeners();
        Assert.True(mMachine.ReferenceCount >= before + 100);
        Settle();
        Assert.Equal(before, mMachine.ReferenceCount);

        [MethodImpl(MethodImplOptions.NoInlining)]
        void AddListeners() => mMachine.Run("""
            for i = 1, 100 do
                Test.Sample().Done:AddListener(function() return i end)
            end
            """);
    }

    /// <summary>The garbage collector may give a first hold back long after a second one has come and gone.</summary>
    [Fact]
    public void A_function_can_be_taken_again_before_its_first_hold_is_gone()
    {
        // Taken before the function exists, since the count has to return to this value once both
        // holds are gone.
        int before = mMachine.ReferenceCount;
        mMachine.Run("function kept() end");
        using var isHeldUp = new ManualResetEventSlim();
        using var goOn = new ManualResetEventSlim();
        // .NET runs this finalizer on its finalizer thread, where it blocks. Finalizers that
        // become due later have to wait behind it.
        MakeGarbage(() => new Finalized(() =>
        {
            isHeldUp.Set();
            goOn.Wait();
        }));
        GC.Collect();
        isHeldUp.Wait();
        // This first hold is garbage at once, but its finalizer can't run yet.
        MakeGarbage(() => Take("kept"));
        GC.Collect();
        // The second hold on the same function comes and goes while the first is still waiting.
        Take("kept").Dispose();
        mMachine.Update();
        // This has to precede Settle, which waits for all pending finalizers and would otherwise
        // never return.
        goOn.Set();
        Settle();
        Assert.Equal(before, mMachine.ReferenceCount);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void MakeGarbage(Func<object> make) => make();

        LuaFunction Take(string name)
        {
            using LuaTable globals = mMachine.GetGlobals();
            return globals.Get<LuaFunction>(name);
        }
    }

    /// <summary>A listener usually uses the very element that it listens to.</summary>
    [Fact]
    public void A_destroyed_object_and_a_listener_that_uses_it_dont_keep_each_other()
    {
        mMachine.Export(typeof(Speaker), "Speaker");
        // Counted after the export, so that whatever the export itself adds is part of both sides
        // of the comparison.
        int references = mMachine.ReferenceCount, handles = mMachine.HandleCount;
        WeakReference speaker = MakeSpeaker();
        // Speaker and listener refer to each other across both collectors, so one round can only
        // release what the round before has made free.
        for (int i = 0; i < 3; i++)
            Settle();
        Assert.False(speaker.IsAlive);
        Assert.Equal((references, handles), (mMachine.ReferenceCount, mMachine.HandleCount));
    }

    [Fact]
    public void Scripts_can_ask_whether_an_object_is_destroyed()
    {
        mMachine.Export(typeof(Speaker), "Speaker");
        mMachine.Run("speaker = Speaker()");
        Assert.False(Ask<bool>("IsNull(speaker)"));
        mMachine.Export(typeof(EngineObject), "EngineObject");
        Assert.True(Ask<bool>("EngineObject.DestroyNow(speaker) return IsNull(speaker)"));
        Settle();
        Assert.True(Ask<bool>("IsNull(speaker) and IsNull(nil) and not IsNull(false) and not IsNull(io.stdout)"));
        Assert.Contains("this Speaker has been destroyed", Fail("speaker.Name = 'x'"));
    }

    [Fact]
    public void A_machine_closed_by_its_own_script_ends_after_it()
    {
        // The handler closes the machine while Run is still executing the script that called it,
        // so the rest of the script runs after Close.
        Sample.Last = new Sample { Handler = _ => mMachine.Close() };
        Assert.False(mMachine.Run("Test.Sample.Apply(function(x) Test.Sample.Last.Handler(1) after = 1 return 1 end, 1)"));
        Assert.False(mMachine.IsOpen);
    }

    [Fact]
    public void Modules_come_from_the_loaders_alone()
    {
        // A loader returns the source of a module, or null if it doesn't know the name. The chunk
        // gets the module's name as "...", which is how the first check reads "good" back.
        mMachine.ModuleLoaders += name => name switch
        {
            "good" => "return {name = ...}"u8.ToArray(),
            "bad" => "return +"u8.ToArray(),
            _ => null,
        };
        Assert.Equal("good", Ask<string>("require('good').name"));
        Assert.Contains("module 'bad' can't be loaded:\n\tbad:1: unexpected symbol", Fail("require('bad')"));
        Assert.Contains("module 'none' not found:", Fail("require('none')"));
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    private WeakReference MakeSpeaker()
    {
        var speaker = Ask<Speaker>("""
            local s = Speaker()
            s.Spoke:AddListener(function() s.Name = s.Name .. "!" end)
            answer = nil
            return s
            """);
        speaker.Speak();
        Assert.Equal("!", speaker.Name);
        mMachine.Run("answer = nil");
        EngineObject.DestroyNow(speaker);
        return new WeakReference(speaker);
    }

    /// <summary>
    /// The order matters: Lua lets go of .NET objects first, then .NET finalizes its garbage, and
    /// the last Lua collection takes what those finalizers have given back.
    /// </summary>
    private void Settle()
    {
        mMachine.CollectGarbage();
        mMachine.Update();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        mMachine.CollectGarbage();
    }

    private sealed class Finalized(Action end)
    {
        ~Finalized() => end();
    }

    private sealed class Speaker : EngineObject
    {
        public event Action? Spoke;
        public void Speak() => Spoke?.Invoke();
    }
}
