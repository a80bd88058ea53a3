/*
 * Tries a list of keys, and a click on a friend's item, during each of several activities, and
 * collects the combinations after which nothing changes. HasEffect resets the hero, starts the
 * activity, and compares the text of the Lua function describeAll before and shortly after the
 * input. That function sums the global counters that HeroControl.Prepare creates, so it works only
 * in a prepared game.
 */
using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Journeys;

/// <content>Whatever the player presses has a visible or audible effect at once.</content>
public sealed partial class InputJourney
{
    private static readonly Key[] mAllKeys =
    [
        Key.D1, Key.D2, Key.D3, Key.D4, Key.D5, Key.D6, Key.D7, Key.Space, Key.R, Key.E, Key.Tab, Key.W, Key.Enter, Key.Escape,
    ];

    /// <summary>
    /// Combinations with an effect that this test doesn't notice: the dance begins again, the hero gets off, and the next answer is
    /// selected.
    /// </summary>
    private static readonly HashSet<(string, Key)> mUnnoticed =
        [("dances", Key.D5), ("dances", Key.D6), ("sits behind a friend", Key.R), ("talks", Key.E), ("talks", Key.Tab)];

    [Fact]
    public void Every_key_and_click_has_an_effect_that_the_player_notices_at_once()
    {
        HeroControl control = EnterSinglePlayer(DANCER);
        long friend = control.CreateEntity(EntityType.Player, 1, new(-2.5f, 0, 2));
        long friendsItem = control.CreateEntity(EntityType.Drop, 12, new(1, 0, -1.5f));
        HeroControl.RunScript($$"""
            local entities, messages, target = require("entities"), require("messages"), require("play.target")
            entities.all[{{friendsItem}}].owner = {{friend}}
            -- Everything that the player sees or hears, as one text.
            function describeAll()
                local own, soundCount = entities.getHero(), 0
                for _, count in pairs(counters) do soundCount = soundCount + count end
                local line = Engine.SceneObject.Find("Hints/hint/panel/text")
                local aim, text = target.get(), line and line:GetComponent(Engine.Text).Value or ""
                return table.concat({ soundCount, messages.version, text, aim and aim.id or 0,
                    own.state, own.rideId or 0, tostring(require("window").isBaseOnTop()), tostring(require("keys").isTyping()) }, " ")
            end
            """);
        (string Name, Action Start)[] activities =
        [
            ("stands", () => { }),
            ("dances", () => control.TapKey(Key.D6)),
            ("flies by a kite", () => HeroControl.Click(control.Kite)),
            ("sits behind a friend", () => HeroControl.RunScript(
                $"local own = require('entities').getHero() own.driverId, own.passengerId = {friend}, 2")),
            ("is a ram", () => HeroControl.AddBuff(HeroControl.RAM_SHAPE)),
            ("is a shade", () => HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1)),
            ("is defeated", HeroControl.DefeatHero),
            ("is stunned", () => HeroControl.AddBuff(HeroControl.STUNNED)),
            ("talks", () => HeroControl.Click(control.Trader)),
        ];

        // Faults are collected rather than asserted one by one, so a single run names all dead
        // combinations.
        var faults = new List<string>();
        foreach ((string name, Action start) in activities)
        {
            foreach (Key key in mAllKeys.Where(key => !mUnnoticed.Contains((name, key))))
            {
                // The key is held, not tapped, so it is still down when the effect is measured. It
                // is released before the next combination.
                bool hasEffect = HasEffect(start, () => HeroControl.HoldKey(key));
                Input.Simulate.Press(key, down: false);
                if (!hasEffect)
                    faults.Add($"The hero {name}, and the player presses {key}.");
            }
            if (!HasEffect(start, () => HeroControl.Click(friendsItem)))
                faults.Add($"The hero {name}, and the player clicks a friend's item.");
        }
        Assert.True(faults.Count == 0, string.Join('\n', faults));

        bool HasEffect(Action startActivity, Action input)
        {
            const int ACTIVITY_TIME = 12;
            // Reset doesn't touch these two fields, so without this line the seat behind the
            // friend would last into later activities.
            HeroControl.RunScript("local own = require('entities').getHero() own.driverId, own.passengerId = 0, 0");
            control.Reset();
            startActivity();
            // The activity's own sounds and changes of state should be over before the first
            // description, or they would pass for an effect of the input.
            control.Step(ACTIVITY_TIME);
            string before = DescribeAll();
            Vector3 position = HeroControl.Hero.position;

            input();
            control.Step(2);

            // The description contains no position, so running is checked apart. A changed
            // position without the state RUN doesn't count, as when a kite carries him.
            bool isRunning = HeroControl.State == State.RUN && HeroControl.Hero.position != position;
            // One more sound is enough: a sum of 7 becomes 8, and the texts differ.
            return isRunning || DescribeAll() != before;
        }

        static string DescribeAll()
        {
            // RunScript returns no value, so the text comes back through a global variable.
            HeroControl.RunScript("description = describeAll()");
            using Lua.LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
            return (string)globals["description"]!;
        }
    }
}
