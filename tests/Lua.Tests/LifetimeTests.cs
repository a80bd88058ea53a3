using System.Runtime.CompilerServices;
using Engine;

namespace Lua.Tests;

/// <summary>Checks that neither side keeps objects or functions of the other one in memory that it doesn't use.</summary>
public class LifetimeTests : ScriptTest
{
    [Fact]
    public void The_handles_of_objects_that_scripts_no_longer_use_are_released()
    {
        mMachine.Run("for i = 1, 1000 do local s = Test.Sample('x') end");

        mMachine.CollectGarbage();

        Assert.InRange(mMachine.HandleCount, 0, 10);
    }

    [Fact]
    public void The_handle_of_an_object_that_a_script_still_uses_is_kept()
    {
        Sample.Last = new Sample();
        mMachine.Run("used = Test.Sample.Last");

        mMachine.CollectGarbage();

        // The object would not be equal to itself if Lua now got another handle for it.
        Assert.True(Evaluate<bool>("Test.Sample.Last == used"));
    }

    [Fact]
    public void Passing_numbers_booleans_and_known_objects_allocates_no_memory()
    {
        using LuaTable globals = mMachine.GetGlobals();
        Sample.Last = new Sample();
        globals["sample"] = Sample.Last;
        mMachine.Run("""
            function receive(integer, float, boolean, object)
                sample.Count = integer + sample.Fixed
                sample.Mood = Test.Mood.Wild
                isCorrect = boolean and object == sample and Test.Sample.Last == object
                    and Test.Sample.Add(integer, 2) > float
            end
            """);
        using LuaFunction receive = globals.Get<LuaFunction>("receive");
        // The first calls compile code.
        Call(100);

        long allocatedBefore = GC.GetAllocatedBytesForCurrentThread();
        Call(1000);

        Assert.Equal(allocatedBefore, GC.GetAllocatedBytesForCurrentThread());
        Assert.True(globals.Get<bool>("isCorrect"));

        void Call(int times)
        {
            for (int i = 0; i < times; i++)
                receive.Call(i, 0.5f, true, Sample.Last);
        }
    }

    [Fact]
    public void Script_functions_that_CSharp_code_no_longer_uses_are_released()
    {
        const int LISTENERS = 100;
        int referencesBefore = mMachine.ReferenceCount;

        AddListeners();
        Assert.True(mMachine.ReferenceCount >= referencesBefore + LISTENERS);

        CollectAllGarbage();
        Assert.Equal(referencesBefore, mMachine.ReferenceCount);

        // This is a method of its own, so that no reference remains on the stack of the test.
        [MethodImpl(MethodImplOptions.NoInlining)]
        void AddListeners() => mMachine.Run($$"""
            for i = 1, {{LISTENERS}} do
                Test.Sample().Done:AddListener(function() return i end)
            end
            """);
    }

    /// <summary>
    /// The finalizer of the first reference to a function may run after a second reference was created and released. This
    /// test delays the finalizers to cause this order.
    /// </summary>
    [Fact]
    public void A_function_is_released_correctly_if_the_finalizer_of_an_older_reference_runs_late()
    {
        int referencesBefore = mMachine.ReferenceCount;
        mMachine.Run("function sample() end");
        using var areFinalizersBlocked = new ManualResetEventSlim();
        using var mayFinalizersContinue = new ManualResetEventSlim();
        CreateGarbage(() => new ObjectWithFinalizer(() =>
        {
            areFinalizersBlocked.Set();
            mayFinalizersContinue.Wait();
        }));
        GC.Collect();
        areFinalizersBlocked.Wait();

        // The finalizer of the first reference has to wait.
        CreateGarbage(() => GetFunction("sample"));
        GC.Collect();
        // Meanwhile, a second reference is created and released.
        GetFunction("sample").Dispose();
        mMachine.Update();
        mayFinalizersContinue.Set();
        CollectAllGarbage();

        Assert.Equal(referencesBefore, mMachine.ReferenceCount);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static void CreateGarbage(Func<object> create) => create();

        LuaFunction GetFunction(string name)
        {
            using LuaTable globals = mMachine.GetGlobals();
            return globals.Get<LuaFunction>(name);
        }
    }

    /// <summary>A listener often uses the object to whose event it belongs.</summary>
    [Fact]
    public void A_destroyed_object_and_a_listener_that_uses_it_are_both_released()
    {
        mMachine.Export(typeof(ObjectWithEvent), "ObjectWithEvent");
        int referencesBefore = mMachine.ReferenceCount, handlesBefore = mMachine.HandleCount;

        WeakReference destroyed = CreateAndDestroyObjectWithListener();
        // Each collection can only release what the one before it has made free.
        for (int i = 0; i < 3; i++)
            CollectAllGarbage();

        Assert.False(destroyed.IsAlive);
        Assert.Equal(referencesBefore, mMachine.ReferenceCount);
        Assert.Equal(handlesBefore, mMachine.HandleCount);
    }

    [Fact]
    public void IsNull_returns_true_for_nil_and_for_destroyed_objects()
    {
        mMachine.Export(typeof(ObjectWithEvent), "ObjectWithEvent");
        mMachine.Export(typeof(EngineObject), "EngineObject");
        mMachine.Run("object = ObjectWithEvent()");
        Assert.False(Evaluate<bool>("IsNull(object)"));

        Assert.True(Evaluate<bool>("EngineObject.DestroyNow(object) return IsNull(object)"));
        CollectAllGarbage();
        Assert.True(Evaluate<bool>("IsNull(object)"));
        Assert.Contains("this ObjectWithEvent has been destroyed", RunAndGetError("object.Name = 'x'"));

        Assert.True(Evaluate<bool>("IsNull(nil)"));
        Assert.False(Evaluate<bool>("IsNull(false)"));
        Assert.False(Evaluate<bool>("IsNull(io.stdout)"));
    }

    [Fact]
    public void If_a_script_closes_its_own_machine_the_script_still_runs_to_its_end()
    {
        Sample sample = new() { Handler = _ => mMachine.Close() };
        Sample.Last = sample;

        bool isSuccess = mMachine.Run("""
            Test.Sample.Apply(function(x)
                Test.Sample.Last.Handler(1) -- This closes the machine.
                Test.Sample.Last.Name = "changed after closing"
                return 1
            end, 1)
            """);

        Assert.Equal("changed after closing", sample.Name);
        // A script that closes the machine doesn't count as a success, but there is no error, either.
        Assert.False(isSuccess);
        Assert.Empty(mErrors);
        Assert.False(mMachine.IsOpen);
    }

    [Fact]
    public void Scripts_can_only_require_modules_that_a_loader_returns()
    {
        mMachine.ModuleLoaders += name => name switch
        {
            "good" => "return {name = ...}"u8.ToArray(),
            "bad" => "return +"u8.ToArray(),
            _ => null,
        };

        Assert.Equal("good", Evaluate<string>("require('good').name"));
        Assert.Contains("module 'bad' can't be loaded:\n\tbad:1: unexpected symbol", RunAndGetError("require('bad')"));
        Assert.Contains("module 'none' not found:", RunAndGetError("require('none')"));
    }

    /// <summary>This is a method of its own, so that no reference to the object remains on the stack of the test.</summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    private WeakReference CreateAndDestroyObjectWithListener()
    {
        var created = Evaluate<ObjectWithEvent>("""
            local object = ObjectWithEvent()
            object.Changed:AddListener(function() object.Name = object.Name .. "!" end)
            return object
            """);
        created.RaiseChanged();
        Assert.Equal("!", created.Name);

        // This variable still contains the object.
        mMachine.Run("result = nil");
        EngineObject.DestroyNow(created);
        return new WeakReference(created);
    }

    /// <summary>Collects the garbage of the scripts and of .NET, and what each of them makes free in the other one.</summary>
    private void CollectAllGarbage()
    {
        mMachine.CollectGarbage();
        mMachine.Update();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        mMachine.CollectGarbage();
    }

    private sealed class ObjectWithFinalizer(Action onFinalized)
    {
        ~ObjectWithFinalizer() => onFinalized();
    }

    private sealed class ObjectWithEvent : EngineObject
    {
        public event Action? Changed;
        public void RaiseChanged() => Changed?.Invoke();
    }
}
