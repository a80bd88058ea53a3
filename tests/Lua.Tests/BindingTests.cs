/*
 * Checks how Lua scripts and C# code work on each other: calls, overloads, structures,
 * collections, listeners, coroutines and errors. Tests hand a script to Evaluate, which returns
 * its result as a C# value, or to EvaluateAsText, which has Lua turn the result into text, so that
 * one list of cases can hold numbers, texts and truth values. The scripts act mainly on the class
 * Sample. Globals outlive a single run on mMachine, and several tests set one in a script and read
 * it in the next. Errors that a script doesn't catch are looked up in mErrors or come from
 * RunAndGetError.
 */
using Engine;

namespace Lua.Tests;

public class BindingTests : ScriptTest
{
    /// <summary>
    /// The first case adds 1, 2 and the default 100. In the second, 2.0 passes for a whole number.
    /// SplitDigits gives three values, its own result and two "out" parameters, so select(2, ...)
    /// leaves the digits 4 and 2.
    /// </summary>
    [Theory]
    // The default of the third parameter is 100.
    [InlineData("Test.Sample.Add(1, 2)", "103")]
    [InlineData("Test.Sample.Add(1, 2.0, 3)", "6")]
    [InlineData("Test.Sample.Join('-', 1, 'a', true)", "1-a-True")]
    [InlineData("Test.Sample.Sum({1, 2, 3})", "6")]
    [InlineData("Test.Sample.JoinKeys({b = '1', a = '2'})", "a,b")]
    [InlineData("Test.Sample.Apply(function(x) return x * 2 end, 21)", "42")]
    // A generic method receives the class for its type parameter as an argument.
    [InlineData("Test.Sample.GetNameOf(ListInt)", "List`1")]
    [InlineData("Test.Sample.GetName(Vector3)", "Vector3")]
    // The "out" parameters are further results.
    [InlineData("select('#', Test.Sample.SplitDigits(42))", "3")]
    [InlineData("table.concat({select(2, Test.Sample.SplitDigits(42))}, ' ')", "4 2")]
    public void A_method_can_have_parameters_of_all_kinds(string code, string expected) =>
        Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// The answer tells which overload ran. Lua's integer 1 goes to int and its float 1.5 to
    /// double, while a text of digits stays a string and isn't turned into a number.
    /// </summary>
    [Theory]
    [InlineData("1", "int")]
    [InlineData("1.5", "double")]
    [InlineData("'1'", "string")]
    [InlineData("Test.Sample()", "Sample")]
    [InlineData("1, 2", "two ints")]
    public void A_call_uses_the_overload_that_fits_its_arguments_best(string arguments, string expected) =>
        Assert.Equal(expected, EvaluateAsText($"Test.Sample.GetOverload({arguments})"));

    /// <summary>
    /// A value of an enumeration reaches the script as a plain number, here 7.
    /// </summary>
    [Theory]
    [InlineData("Test.Sample.LIMIT", "12")]
    [InlineData("Test.Mood.Wild", "7")]
    public void Scripts_can_read_constants(string code, string expected) => Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// Lua keeps integers and floats apart, and math.type shows that the way through C# preserves
    /// the kind. The texts cover characters outside ASCII and a length of 5000.
    /// </summary>
    [Theory]
    [InlineData("math.type(Test.Sample.Echo(7))", "integer")]
    [InlineData("math.type(Test.Sample.Echo(7.5))", "float")]
    [InlineData("tostring(Test.Sample.Echo(nil))", "nil")]
    [InlineData("Test.Sample.Echo('häß 好')", "häß 好")]
    [InlineData("#Test.Sample.Echo(('x'):rep(5000))", "5000")]
    public void A_value_that_CSharp_code_returns_unchanged_is_the_same_for_the_script(string code, string expected) =>
        Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// The operators follow Lua's precedence: the product is &lt;2, 2, 2&gt;, and the sum &lt;3, 4,
    /// 5&gt;. In the last case 9 + 6 is 15 only if c is still the same colour after the call.
    /// </summary>
    [Theory]
    [InlineData("tostring(Vector3(1, 2, 3) + Vector3(1, 1, 1) * 2)", "<3, 4, 5>")]
    [InlineData("Vector3(1, 2, 3) == Vector3(1, 2, 3)", "true")]
    [InlineData("Vector3.Distance(Vector3(), Vector3(0, 3, 4))", "5.0")]
    // The method takes another type of colour. The conversion doesn't change the script's own value.
    [InlineData("local c = Engine.Color32(9, 8, 7, 6) Engine.Color.ToString(c) return c.R + c.A", "15")]
    public void Scripts_can_use_structures_and_their_operators(string code, string expected) =>
        Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// The text itself is passed as the first argument, for instance methods too. Substring takes
    /// three characters from index 1, so "hello" gives "ell".
    /// </summary>
    [Theory]
    [InlineData("String.Join(',', {'a', 'b'})", "a,b")]
    [InlineData("String.Substring('hello', 1, 3)", "ell")]
    // The first index of an array is 0, as in C#.
    [InlineData("String.Split('a,b', ',')[1]", "b")]
    public void Scripts_can_call_the_methods_of_strings(string code, string expected) =>
        Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// In the first case # gives the count 2, and the item 5 at index 0 has been replaced by 7,
    /// hence "2:76". In the last, a script function serves as the condition, and 5 is the first
    /// item above 2.
    /// </summary>
    [Theory]
    [InlineData("local l = ListInt() l:Add(5) l:Add(6) l[0] = 7 return #l .. ':' .. l[0] .. l[1]", "2:76")]
    [InlineData("local l, s = ListInt({3, 4}), '' for i, v in pairs(l) do s = s .. i .. '=' .. v .. ' ' end return s", "0=3 1=4 ")]
    [InlineData("local l = ListInt({1, 5, 9}) return l:Find(function(x) return x > 2 end)", "5")]
    public void Scripts_can_use_lists(string code, string expected) => Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>
    /// TryGetValue returns its success first and the "out" value second. For a missing key that
    /// second value is nil.
    /// </summary>
    [Theory]
    [InlineData("local d = DictIntStr() d:Add(4, 'four') return d[4]", "four")]
    // A script may change values while it goes through a dictionary.
    [InlineData(
        "local d, s = DictIntStr(), '' d:Add(4, 'four') d:Add(7, 'seven') " +
        "for k, v in pairs(d) do s = s .. k .. v .. ' ' d[k] = 'x' end return s .. d[7]",
        "4four 7seven x")]
    // This collection is no list, so its items are numbered.
    [InlineData(
        "local d, s = DictIntStr(), '' d:Add(4, 'four') d:Add(7, 'seven') " +
        "for i, k in pairs(d.Keys) do s = s .. i .. '=' .. k .. ' ' end return s",
        "0=4 1=7 ")]
    [InlineData("select(2, DictIntStr():TryGetValue(1)) == nil", "true")]
    public void Scripts_can_use_dictionaries(string code, string expected) => Assert.Equal(expected, EvaluateAsText(code));

    /// <summary>The script contains the names of all members, so that each of them is compiled.</summary>
    [Fact]
    public async Task Members_that_were_compiled_in_advance_work_normally()
    {
        // This is no valid code, but PrepareScripts only looks for names behind a dot, and for assignments to them.
        IEnumerable<string> names = typeof(Sample).GetMembers().Select(member => $".{member.Name} .{member.Name} = ");
        // Each member stands there twice, once as if read and once as if assigned, so that both
        // kinds of access are prepared. The name of the class is added at the end.
        string script = string.Join(' ', names) + ".Sample";
        // The preparation has to be finished before the script below uses the members, so it is
        // awaited.
        await LuaWarmUp.PrepareScripts([System.Text.Encoding.UTF8.GetBytes(script)]);

        // This passes through a constructor, a property or field in both directions, and a static
        // method.
        int sum = Evaluate<int>("local s = Test.Sample('Ann') s.Count = 3 return Test.Sample.Add(s.Count, 2, 1)");

        Assert.Equal(3 + 2 + 1, sum);
    }

    [Fact]
    public void Scripts_can_read_and_write_the_members_of_objects()
    {
        // Several conversions happen on assignment: 3.0 becomes the whole number 3, and a Color32
        // becomes a Color. The script changes Y in its variable and then assigns the whole
        // structure back, so the position ends as 1, 9, 3.
        var sample = Evaluate<Sample>("""
            local s = Test.Sample("Ann")
            s.Count, s.Mood, s.Optional = 3.0, Test.Mood.Wild, 5
            s.Position = Vector3(1, 2, 3)
            s.Color = Engine.Color32(255, 0, 0)
            local position = s.Position
            position.Y = 9
            s.Position = position
            s.Name = s.Name .. " " .. s.Fixed
            return s
            """);

        Assert.Equal($"Ann {sample.Fixed}", sample.Name);
        Assert.Equal(3, sample.Count);
        Assert.Equal(Mood.Wild, sample.Mood);
        Assert.Equal(5, sample.Optional);
        Assert.Equal(new Vector3(1, 9, 3), sample.Position);
        Assert.Equal(new Color(1, 0, 0), sample.Color);
    }

    [Fact]
    public void An_object_always_has_the_same_identity_for_scripts()
    {
        Sample.Last = Evaluate<Sample>("Test.Sample()");

        // Equality alone would not be enough: a table finds a key only if it is the very same Lua
        // value, so scripts could not use objects as keys otherwise.
        Assert.True(Evaluate<bool>("Test.Sample.Last == result and ({[Test.Sample.Last] = true})[result]"));
    }

    [Fact]
    public void Scripts_can_set_static_members_to_nil()
    {
        // The member needs a value first, or the test would pass even if the assignment did
        // nothing.
        Sample.Last = new Sample();

        Assert.True(Evaluate<bool>("Test.Sample.Last = nil return Test.Sample.Last == nil"));
        Assert.Null(Sample.Last);
    }

    /// <summary>
    /// Each expected text is only the beginning of the message. Where an expression such as
    /// ListInt()[3] is no statement in Lua, "local r =" makes it one. 1 &lt;&lt; 40 is
    /// 1099511627776, which fits Lua's integers but not an int.
    /// </summary>
    [Theory]
    [InlineData("local r = Test.Sample.Add('1', 2)", "Sample.Add: argument 1: a whole number expected, got the text \"1\"")]
    [InlineData("local r = Test.Sample.Add(1, 2.5)", "Sample.Add: argument 2: a whole number expected, got 2.5")]
    [InlineData("local r = Test.Sample.Add(1 << 40, 2)", "Sample.Add: argument 1: 1099511627776 is too large")]
    [InlineData("local r = Test.Sample.GetOverload({})", "Sample.GetOverload: no overload takes these arguments")]
    [InlineData("Test.Sample():Throw('oh')", "Sample.Throw: InvalidOperationException: oh")]
    [InlineData("Test.Sample().Throw('oh')", "Sample.Throw: Sample expected, got the text \"oh\" (call it with ':', not '.')")]
    [InlineData("Test.Sample().Position = 5", "Sample.Position: argument 1: Vector3 expected, got 5")]
    [InlineData("local r = Test.Sample().Nonsense()", "Sample has no member 'Nonsense'")]
    [InlineData("Test.Sample().Fixed = 1", "Sample has no member 'Fixed' that can be set")]
    [InlineData("local r = Test.Smaple()", "there is no 'Test.Smaple'")]
    [InlineData("local r = Test.Sample():GetType()", "Sample has no member 'GetType'")]
    [InlineData("local r = Test.Sample.Sum({1, 'x'})", "Sample.Sum: argument 1: in the table: a whole number expected")]
    [InlineData("local r = Test.Sample.Sum(nil)", "Sample.Sum: argument 1: a table expected, got nothing")]
    [InlineData("local r = Test.Sample.Apply(nil, 1)", "Sample.Apply: argument 1: a function expected, got nothing")]
    [InlineData("local r = ListInt()[3]", "List<Int32>.get_Item: ArgumentOutOfRangeException")]
    [InlineData("local r = pairs(Test.BrokenCollection())", "BrokenCollection: its items can't be read: broken on purpose")]
    [InlineData("local r = Test.Mood.Wild()", "attempt to call a number value")]
    public void An_error_names_the_member_and_the_line_of_the_script(string statement, string expected)
    {
        string error = RunAndGetError($"""
            local function work()
              local x = 1
              {statement}
            end
            work()
            """);

        Assert.StartsWith("test:3: " + expected, error);
        Assert.Contains("stack traceback:", error);
        Assert.Contains("test:5: in main chunk", error);
        // The calls inside binding.lua are left out.
        Assert.DoesNotContain("client:", error);
    }

    [Fact]
    public void A_script_can_catch_an_exception_of_CSharp_code()
    {
        // pcall returns false and then the error, and select(2, ...) keeps the error. Only its end
        // is compared, as other text may stand before it.
        string error = Evaluate<string>("return select(2, pcall(function() Test.Sample():Throw('oh') end))");

        Assert.EndsWith("oh", error);
    }

    [Fact]
    public void A_listener_is_removed_with_the_function_that_was_added()
    {
        // The variables s and calls are global on purpose, because the next script reads calls.
        // RemoveListener gets the same function as AddListener, so "b" must not be recorded, and
        // the listener of Done is the one that remains.
        var sample = Evaluate<Sample>("""
            s, calls = Test.Sample(), {}
            function onNamed(name) calls[#calls + 1] = name end
            s.Named:AddListener(onNamed)
            s.Done:AddListener(function() calls[#calls + 1] = "done" end)
            s:RaiseNamed("a")
            s:RaiseDone()
            s.Named:RemoveListener(onNamed)
            s:RaiseNamed("b")
            return s
            """);

        Assert.Equal("a,done", Evaluate<string>("table.concat(calls, ',')"));
        Assert.Equal(1, sample.ListenerCount);
    }

    [Fact]
    public void A_table_can_be_read_as_a_dictionary()
    {
        var expected = new Dictionary<string, int> { ["a"] = 1, ["b"] = 2 };
        using LuaTable globals = mMachine.GetGlobals();

        // As the result of a function, as a field, and as an item of another table.
        Assert.Equal(expected, Evaluate<Dictionary<string, int>>("{a = 1, b = 2}"));
        // Without "local" the table becomes a global, which is what lets the C# side find it by
        // name.
        mMachine.Run("field = {a = 1, b = 2}");
        Assert.Equal(expected, globals.Get<Dictionary<string, int>>("field"));
        using LuaTable list = Evaluate<LuaTable>("{{a = 1, b = 2}}");
        Assert.Equal(expected, Assert.Single(list.GetPairs<int, Dictionary<string, int>>()).Value);
    }

    [Fact]
    public void A_table_can_be_stored_in_another_one()
    {
        using LuaTable globals = mMachine.GetGlobals();
        using LuaTable table = Evaluate<LuaTable>("{a = 1}");

        // The table goes from Lua to C# and back into Lua's globals, where a script must be able
        // to read its field.
        globals.Set("stored", table);

        Assert.True(Evaluate<bool>("stored.a == 1"));
    }

    [Fact]
    public void Calls_from_scripts_to_CSharp_code_and_back_can_be_nested_in_a_coroutine()
    {
        // Each level goes from Lua through Apply back into Lua, ten times until n is 0, and adds
        // up 10 + 9 + ... + 1 = 55. The first co() stops at the yield, before the nesting begins;
        // the second runs the sum inside the resumed coroutine.
        int sum = Evaluate<int>("""
            function sum(n) return n == 0 and 0 or n + Test.Sample.Apply(sum, n - 1) end
            local co = coroutine.wrap(function()
                coroutine.yield()
                return sum(10)
            end)
            co()
            return co()
            """);

        Assert.Equal(Enumerable.Range(1, 10).Sum(), sum);
    }

    /// <summary>
    /// The text passed instead of a function makes Apply fail. pcall must return false within the
    /// coroutine, and the problem must be a text that can be searched.
    /// </summary>
    [Fact]
    public void A_coroutine_can_catch_an_error_of_a_call_to_CSharp_code() => Assert.True(Evaluate<bool>("""
        return coroutine.wrap(function()
            local isSuccess, problem = pcall(Test.Sample.Apply, "no function", 1)
            return not isSuccess and problem:find("a function expected") ~= nil
        end)()
        """));

    /// <summary>
    /// The cases are an endless recursion through C#, a yield that would have to cross a C# call,
    /// and a failing finalizer. Each must leave a message in mErrors, and a simple call must work
    /// afterwards.
    /// </summary>
    [Theory]
    [InlineData("function f(x) return Test.Sample.Apply(f, x) end f(1)", "stack overflow")]
    [InlineData("coroutine.wrap(function() Test.Sample.Apply(coroutine.yield, 1) end)()", "attempt to yield across a C-call boundary")]
    // This error happens in a finalizer, which runs when the garbage is collected.
    [InlineData(
        "local t = setmetatable({}, {__gc = function() Test.Sample():Throw('x') end}) t = nil ",
        "Sample.Throw: InvalidOperationException: x")]
    public void After_a_severe_error_the_machine_can_still_run_scripts(string code, string expectedError)
    {
        mMachine.Run(code, "test");
        // The last case needs this: its table is garbage after t = nil, but the finalizer runs
        // only when the machine collects it.
        mMachine.CollectGarbage();

        Assert.Contains(mErrors, error => error.Contains(expectedError));
        Assert.Equal(3, Evaluate<int>("Test.Sample.Add(1, 1, 1)"));
    }

    [Fact]
    public void A_call_with_too_many_arguments_is_reported()
    {
        // The larger number must be refused with a single message. The smaller one then shows that
        // the same function can still be called.
        const int TOO_MANY = 2_000_000, MANY = 1000;
        using LuaFunction countArguments = Evaluate<LuaFunction>("function(...) argumentCount = select('#', ...) end");

        // The function gets the 0 and all elements of the array, so there is one more argument than elements.
        countArguments.CallWithArray(0, new object?[TOO_MANY]);
        Assert.Contains($"{TOO_MANY + 1} arguments", Assert.Single(mErrors));

        countArguments.CallWithArray(0, new object?[MANY]);
        Assert.Equal(MANY + 1, Evaluate<int>("argumentCount"));
    }

    [Fact]
    public void An_error_in_a_listener_is_reported_and_the_other_listeners_are_called()
    {
        int calls = Evaluate<int>("""
            local s, calls = Test.Sample(), 0
            s.Done:AddListener(function() error("broken") end)
            s.Done:AddListener(function() calls = calls + 1 end)
            s:RaiseDone()
            return calls
            """);

        Assert.Contains("test:2: broken", Assert.Single(mErrors));
        Assert.Equal(1, calls);
    }

    [Fact]
    public void Thousands_of_errors_during_garbage_collections_do_not_damage_the_machine()
    {
        // The number of kinds has to match the i % 4 in the script, since the expected count of
        // messages is derived from it.
        const int ROUNDS = 8000, KINDS_OF_ERRORS = 4;
        // The kinds are an exception from C#, one thrown in a script function that C# called, a
        // value of the wrong type, and an unknown member read in a coroutine. In the second kind,
        // Add({}) refuses the table, so pcall fails there at the latest and every round is
        // counted.
        Evaluate<int>("""
            caughtCount = 0
            local s = Test.Sample()
            function causeError(i)
                local isSuccess = pcall(function()
                    if i % 4 == 0 then s:Throw("error " .. i)
                    elseif i % 4 == 1 then Test.Sample.Apply(function() s:Throw("inner") end, 1) Test.Sample.Add({})
                    elseif i % 4 == 2 then s.Count = "x"
                    else coroutine.wrap(function() local x = s.Nothing end)() end
                end)
                if not isSuccess then caughtCount = caughtCount + 1 end
            end
            return 0
            """);
        using LuaTable globals = mMachine.GetGlobals();
        using LuaFunction causeError = globals.Get<LuaFunction>("causeError");

        for (int i = 0; i < ROUNDS; i++)
        {
            causeError.Call(i);
            // Collecting in every round would be slow, so it happens in rounds 0, 100, 200 and so
            // on, 80 times in all.
            if (i % 100 != 0)
                continue;
            // Both sides are collected, C# first and then Lua, as objects and functions are held
            // across the border.
            GC.Collect();
            mMachine.CollectGarbage();
            mMachine.Update();
        }

        // No error may be lost: all 8000 rounds are caught, and a quarter of them, 2000, have also
        // reported "inner".
        Assert.Equal(ROUNDS, Evaluate<int>("caughtCount"));
        // C# code has called the function with this error, so the machine has reported it.
        Assert.Equal(ROUNDS / KINDS_OF_ERRORS, mErrors.Count(error => error.Contains("inner")));
    }

    /// <summary>Returns the value of an expression, or the result of a script that begins with "local", as Lua prints it.</summary>
    private string EvaluateAsText(string code)
    {
        // "1, 2" would become "return 1, 2", while a script that begins with "local" has to
        // contain its own return.
        string body = code.StartsWith("local", StringComparison.Ordinal) ? code : "return " + code;
        // The function around the body lets several statements stand where Lua expects an
        // expression. tostring uses the first result and ignores further ones.
        return Evaluate<string>($"return tostring((function() {body} end)())");
    }
}
