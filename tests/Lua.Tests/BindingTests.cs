using Engine;

namespace Lua.Tests;

public class BindingTests : ScriptTest
{
    [Theory]
    [InlineData("Test.Sample.Add(1, 2)", "103")]
    [InlineData("Test.Sample.Add(1, 2.0, 3)", "6")]
    [InlineData("Test.Sample.LIMIT", "12")]
    [InlineData("Test.Sample.Which(1)", "int")]
    [InlineData("Test.Sample.Which(1.5)", "number")]
    [InlineData("Test.Sample.Which('1')", "text")]
    [InlineData("Test.Sample.Which(Test.Sample())", "sample")]
    [InlineData("Test.Sample.Which(1, 2)", "two")]
    [InlineData("select('#', Test.Sample.Split(42))", "3")]
    [InlineData("table.concat({select(2, Test.Sample.Split(42))}, ' ')", "4 2")]
    [InlineData("Test.Sample.Join('-', 1, 'a', true)", "1-a-True")]
    [InlineData("Test.Sample.Sum({1, 2, 3})", "6")]
    [InlineData("Test.Sample.Keys({b = '1', a = '2'})", "a,b")]
    [InlineData("Test.Sample.NameOf(ListInt)", "List`1")]
    [InlineData("Test.Sample.Describe(Vector3)", "Vector3")]
    [InlineData("Test.Sample.Apply(function(x) return x * 2 end, 21)", "42")]
    [InlineData("math.type(Test.Sample.Echo(7))", "integer")]
    [InlineData("math.type(Test.Sample.Echo(7.5))", "float")]
    [InlineData("tostring(Test.Sample.Echo(nil))", "nil")]
    [InlineData("Test.Sample.Echo('häß 好')", "häß 好")]
    [InlineData("#Test.Sample.Echo(('x'):rep(5000))", "5000")]
    [InlineData("Test.Mood.Wild", "7")]
    [InlineData("tostring(Vector3(1, 2, 3) + Vector3(1, 1, 1) * 2)", "<3, 4, 5>")]
    [InlineData("Vector3(1, 2, 3) == Vector3(1, 2, 3)", "true")]
    [InlineData("Vector3.Distance(Vector3(), Vector3(0, 3, 4))", "5.0")]
    // A colour of one kind is taken for one of another, and stays what it is.
    [InlineData("local c = Engine.Color32(9, 8, 7, 6) Engine.Color.ToString(c) return c.R + c.A", "15")]
    [InlineData("String.Join(',', {'a', 'b'})", "a,b")]
    [InlineData("String.Substring('hello', 1, 3)", "ell")]
    [InlineData("String.Split('a,b', ',')[1]", "b")]
    [InlineData("local l = ListInt() l:Add(5) l:Add(6) l[0] = 7 return #l * 100 + l[0] * 10 + l[1]", "276")]
    [InlineData("local l, s = ListInt({3, 4}), 0 for i, v in pairs(l) do s = s + i * 10 + v end return s", "17")]
    [InlineData("local l = ListInt({1, 5, 9}) return l:Find(function(x) return x > 2 end)", "5")]
    [InlineData("local d = DictIntStr() d:Add(4, 'four') return d[4]", "four")]
    [InlineData(
        "local d, s = DictIntStr(), '' d:Add(4, 'four') d:Add(7, 'seven') " +
        "for k, v in pairs(d) do s = s .. k .. v d[k] = 'x' end return s .. d[7]",
        "4four7sevenx")]
    [InlineData(
        "local d, s = DictIntStr(), 0 d:Add(4, 'four') d:Add(7, 'seven') for i, k in pairs(d.Keys) do s = s + i * 100 + k end return s",
        "111")]
    [InlineData("select(2, DictIntStr():TryGetValue(1)) == nil", "true")]
    public void Scripts_call_the_client(string code, string expected) =>
        Assert.Equal(expected, Ask<string>(
            $"return tostring((function() {(code.StartsWith("local") ? code : "return " + code)} end)())"));

    /// <summary>Every name there is: whatever a class has, it can be made ready, and works as it did.</summary>
    [Fact]
    public async Task What_scripts_name_is_made_ready_before_they_run()
    {
        IEnumerable<string> names = typeof(Sample).GetMembers().Select(member => $".{member.Name} .{member.Name} = ");
        await LuaWarmUp.PrepareScripts([System.Text.Encoding.UTF8.GetBytes(string.Join(' ', names) + ".Sample")]);
        Assert.Equal(6, Ask<int>("local s = Test.Sample('Ann') s.Count = 3 return Test.Sample.Add(s.Count, 2, 1)"));
    }

    [Fact]
    public void Members_of_objects_are_read_and_written()
    {
        var sample = Ask<Sample>("""
            local s = Test.Sample("Ann")
            s.Count, s.Mood, s.Maybe = 3.0, Test.Mood.Wild, 5
            s.Place = Vector3(1, 2, 3)
            s.Ink = Engine.Color32(255, 0, 0)
            local place = s.Place
            place.Y = 9
            s.Place = place
            s.Name = s.Name .. " " .. s.Fixed
            return s
            """);
        Assert.Equal(("Ann 3", 3, Mood.Wild, 5), (sample.Name, sample.Count, sample.Mood, sample.Maybe));
        Assert.Equal(new Vector3(1, 9, 3), sample.Place);
        Assert.Equal(new Color(1, 0, 0), sample.Ink);
        Sample.Last = sample;
        Assert.True(Ask<bool>("Test.Sample.Last == answer and ({[Test.Sample.Last] = true})[answer]"));
        Assert.True(Ask<bool>("Test.Sample.Last = nil return Test.Sample.Last == nil"));
    }

    [Theory]
    [InlineData("Test.Sample.Add('1', 2)", "Sample.Add: argument 1: a whole number expected, got the text \"1\"")]
    [InlineData("Test.Sample.Add(1, 2.5)", "Sample.Add: argument 2: a whole number expected, got 2.5")]
    [InlineData("Test.Sample.Add(1 << 40, 2)", "Sample.Add: argument 1: 1099511627776 is too large")]
    [InlineData("Test.Sample.Which({})", "Sample.Which: no form of it takes these arguments")]
    [InlineData("Test.Sample():Throw('oh')", "Sample.Throw: InvalidOperationException: oh")]
    [InlineData("Test.Sample().Throw('oh')", "Sample.Throw: Sample expected, got the text \"oh\" (call it with ':', not '.')")]
    [InlineData("Test.Sample().Place = 5", "Sample.Place: argument 1: Vector3 expected, got 5")]
    [InlineData("Test.Sample().Nonsense()", "Sample has no member 'Nonsense'")]
    [InlineData("Test.Sample().Fixed = 1", "Sample has no member 'Fixed' that can be set")]
    [InlineData("Test.Smaple()", "there is no 'Test.Smaple'")]
    [InlineData("Test.Sample():GetType()", "Sample has no member 'GetType'")]
    [InlineData("Test.Sample.Sum({1, 'x'})", "Sample.Sum: argument 1: in the table: a whole number expected")]
    [InlineData("Test.Sample.Sum(nil)", "Sample.Sum: argument 1: a table expected, got nothing")]
    [InlineData("Test.Sample.Apply(nil, 1)", "Sample.Apply: argument 1: a function expected, got nothing")]
    [InlineData("ListInt()[3]", "List<Int32>.get_Item: ArgumentOutOfRangeException")]
    [InlineData("pairs(Test.Torn())", "Torn: its items can't be read: torn")]
    [InlineData("Test.Mood.Wild()", "attempt to call a number value")]
    public void Mistakes_name_the_operation_and_the_line(string code, string expected)
    {
        string statement = code.Contains(" = ") || code.EndsWith("')") ? code : "local r = " + code;
        string error = Fail($"\nlocal function work()\n  local x = 1\n  {statement}\nend\nwork()");
        Assert.StartsWith("test:4: " + expected, error);
        Assert.Contains("stack traceback:", error);
        Assert.Contains("test:6: in main chunk", error);
        Assert.DoesNotContain("client:", error);
    }

    [Fact]
    public void A_script_can_catch_what_the_client_throws() =>
        Assert.EndsWith("oh", Ask<string>("return select(2, pcall(function() Test.Sample():Throw('oh') end))"));

    [Fact]
    public void The_same_function_removes_a_listener_that_it_added()
    {
        var sample = Ask<Sample>("""
            s, heard = Test.Sample(), {}
            function listen(name) heard[#heard + 1] = name end
            s.Named:AddListener(listen)
            s.Done:AddListener(function() heard[#heard + 1] = "done" end)
            s:RaiseNamed("a")
            s:RaiseDone()
            s.Named:RemoveListener(listen)
            s:RaiseNamed("b")
            return s
            """);
        Assert.Equal("a,done", Ask<string>("table.concat(heard, ',')"));
        Assert.Equal(1, sample.Listeners);
    }

    [Fact]
    public void A_table_becomes_a_dictionary_wherever_it_is_read()
    {
        var expected = new Dictionary<string, int> { ["a"] = 1, ["b"] = 2 };
        Assert.Equal(expected, Ask<Dictionary<string, int>>("{a = 1, b = 2}"));
        using LuaTable globals = mMachine.GetGlobals();
        Assert.Equal(expected, globals.Get<Dictionary<string, int>>("answer"));
        globals.Set("holder", Ask<LuaTable>("{{a = 1, b = 2}}"));
        using LuaTable holder = globals.Get<LuaTable>("holder");
        Assert.Equal(expected, Assert.Single(holder.GetPairs<int, Dictionary<string, int>>()).Value);
    }

    [Fact]
    public void Calls_nest_through_both_sides_even_from_coroutines()
    {
        Assert.Equal(55, Ask<int>("""
            function sum(n) return n == 0 and 0 or n + Test.Sample.Apply(sum, n - 1) end
            local co = coroutine.wrap(function()
                coroutine.yield()
                return sum(10)
            end)
            co()
            return co()
            """));
        Assert.True(Ask<bool>("""
            return coroutine.wrap(function()
                local fine, problem = pcall(Test.Sample.Apply, "no function", 1)
                return not fine and problem:find("a function expected") ~= nil
            end)()
            """));
    }

    [Theory]
    [InlineData("function f(x) return Test.Sample.Apply(f, x) end f(1)", "stack overflow")]
    [InlineData("coroutine.wrap(function() Test.Sample.Apply(coroutine.yield, 1) end)()", "attempt to yield across a C-call boundary")]
    [InlineData(
        "local t = setmetatable({}, {__gc = function() Test.Sample():Throw('x') end}) t = nil ",
        "Sample.Throw: InvalidOperationException: x")]
    public void What_a_machine_cant_do_is_an_error_too(string code, string error)
    {
        mMachine.Run(code, "test");
        mMachine.CollectGarbage();
        Assert.Contains(mErrors, text => text.Contains(error));
        Assert.Equal(3, Ask<int>("Test.Sample.Add(1, 1, 1)"));
    }

    [Fact]
    public void A_call_with_too_many_arguments_is_reported()
    {
        using LuaFunction count = Ask<LuaFunction>("function(...) answered = select('#', ...) end");
        count.CallWithArray(0, new object?[2_000_000]);
        Assert.Contains("2000001 arguments", Assert.Single(mErrors));

        count.CallWithArray(0, new object?[1000]);
        Assert.Equal(1001, Ask<int>("answered"));
    }

    [Fact]
    public void A_listener_that_fails_is_reported_and_the_others_are_called()
    {
        Ask<int>("""
            s, after = Test.Sample(), 0
            s.Done:AddListener(function() error("broken") end)
            s.Done:AddListener(function() after = after + 1 end)
            s:RaiseDone()
            return after
            """);
        Assert.Contains("test:2: broken", Assert.Single(mErrors));
        Assert.Equal(1, Ask<int>("after"));
    }

    [Fact]
    public void Thousands_of_errors_with_collections_between_do_no_harm()
    {
        int caught = Ask<int>("""
            caught = 0
            local s = Test.Sample()
            function disturb(i)
                local fine = pcall(function()
                    if i % 4 == 0 then s:Throw("error " .. i)
                    elseif i % 4 == 1 then Test.Sample.Apply(function() s:Throw("inner") end, 1) Test.Sample.Add({})
                    elseif i % 4 == 2 then s.Count = "x"
                    else coroutine.wrap(function() local x = s.Nothing end)() end
                end)
                if not fine then caught = caught + 1 end
            end
            return 0
            """);
        using LuaTable globals = mMachine.GetGlobals();
        using LuaFunction disturb = globals.Get<LuaFunction>("disturb");
        for (int i = 0; i < 8000; i++)
        {
            disturb.Call(i);
            if (i % 100 != 0)
                continue;
            GC.Collect();
            mMachine.CollectGarbage();
            mMachine.Update();
        }

        Assert.Equal(8000, Ask<int>("caught"));
        Assert.Equal(2000, mErrors.Count(error => error.Contains("inner")));
    }
}
