using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <content>Whoever presses something hears, sees or reads in the same frame that it was heard.</content>
public sealed partial class InputJourney
{
    private const int SETTLED = 12;

    private static readonly Key[] mAllKeys =
    [
        Key.D1, Key.D2, Key.D3, Key.D4, Key.D5, Key.D6, Key.D7, Key.Space, Key.R, Key.E, Key.Tab, Key.W, Key.Enter, Key.Escape,
    ];

    /// <summary>What one sees and hears by itself: these begin anew, get her off, or lead from answer to answer.</summary>
    private static readonly HashSet<(string, Key)> mSeen =
        [("dances", Key.D5), ("dances", Key.D6), ("sits behind a friend", Key.R), ("talks", Key.E), ("talks", Key.Tab)];

    [Fact]
    public void No_press_is_passed_over_in_silence()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long friend = control.CreateEntity(EntityType.Player, 1, new(-2.5f, 0, 2)),
            find = control.CreateEntity(EntityType.Drop, 12, new(1, 0, -1.5f));
        HeroControl.RunScript($$"""
            local entities, messages, target = require("entities"), require("messages"), require("play.target")
            entities.all[{{find}}].owner = {{friend}}
            function tellAll()
                local own, heard = entities.getHero(), 0
                for _, count in pairs(counters) do heard = heard + count end
                local line = Engine.SceneObject.Find("Hints/hint/panel/text")
                local aim, text = target.get(), line and line:GetComponent(Engine.Text).Value or ""
                return table.concat({ heard, messages.version, text, aim and aim.id or 0,
                    own.state, own.rideId or 0, tostring(require("window").isBaseOnTop()), tostring(require("keys").isTyping()) }, " ")
            end
            """);
        (string Name, Action Begin)[] states =
        [
            ("stands", () => { }),
            ("dances", () => control.TapKey(Key.D6)),
            ("soars", () => HeroControl.Click(control.Kite)),
            ("sits behind a friend", () => HeroControl.RunScript(
                $"local own = require('entities').getHero() own.driverId, own.passengerId = {friend}, 2")),
            ("is a ram", () => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
            ("is a shade", () => HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1)),
            ("lies there", HeroControl.DefeatHero),
            ("is stunned", () => HeroControl.AddBuff(HeroControl.STUNNED)),
            ("talks", () => HeroControl.Click(control.Trader)),
        ];
        var silent = new List<string>();
        foreach ((string name, Action begin) in states)
        {
            foreach (Key key in mAllKeys)
                if (!mSeen.Contains((name, key)) && !IsAnswered(begin, () => HeroControl.HoldKey(key), key))
                    silent.Add($"She {name}, and {key} is pressed.");
            if (!IsAnswered(begin, () => HeroControl.Click(find), null))
                silent.Add($"She {name}, and a friend's find is clicked.");
        }
        Assert.True(silent.Count == 0, string.Join('\n', silent));

        bool IsAnswered(Action begin, Action press, Key? key)
        {
            HeroControl.RunScript("local own = require('entities').getHero() own.driverId, own.passengerId = 0, 0");
            control.Reset();
            begin();
            control.Step(SETTLED);
            string before = TellAll();
            Vector3 place = HeroControl.Hero.position;
            press();
            control.Step(2);
            bool isAnswered = TellAll() != before || HeroControl.State == State.RUN && HeroControl.Hero.position != place;
            if (key is { } held)
                Input.Simulate.Press(held, down: false);
            return isAnswered;
        }

        static string TellAll()
        {
            HeroControl.RunScript("told = tellAll()");
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (string)globals["told"]!;
        }
    }
}
