using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>What the player sees in windows of many shapes.</summary>
public sealed class WindowSizeJourney : WindowJourney
{
    private const string HINT = "Hints/hint/", GAME = WINDOWS + "valley/";

    /// <summary>What may stand there at the same time as a line above the game, and as a lesson.</summary>
    private static readonly string[] mAroundHint =
    [
        "own/portrait", "own/life", "own/progress", "target/portrait", "target/life", "guardian/life", "menu", "warning",
        "blessings/1/name", "blessings/2/name", "blessings/3/name",
    ];
    private static readonly string[] mAroundLesson =
        [.. mAroundHint, "skills", "skill", "messages", "place/name", "defeat/title", "touch/stick", "touch/take", "touch/next"];

    [WindowFact]
    public void Both_who_speak_with_each_other_are_whole_in_a_narrow_window()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        Screen.Resize(500, 800);
        Until(() => FindNearby<NpcData>().Any(), "the trader");
        NpcData trader = FindNearby<NpcData>().First();
        foreach (float turn in (float[])[0, 2, 4])
        {
            (float x, float z) = MathF.SinCos(turn);
            Vector3 beside = trader.coreData.position + new Vector3(x, 0, z) * 3;
            KxLuaWrapper.RolePosition(hero.id, beside.X, beside.Y, beside.Z);
            Step(20);
            HeroControl.RunScript($"require('play.task').approach(require('entities').all[{trader.id}])");
            WaitForWindow("talk");
            Step(60);
            SavePicture($"talk {turn}");
            Vector3 aside = Camera.Main!.Transform.Right * 0.7f;
            foreach (Vector3 place in (Vector3[])[hero.position, trader.coreData.position])
                foreach (Vector3 side in (Vector3[])[place - aside, place + aside])
                    Assert.InRange(Camera.Main.WorldToViewport(side).X, 0, 1);
            Press(Key.Escape);
            WaitUntilClosed("talk");
        }
    }

    /// <summary>Every line that helps the player, in both languages.</summary>
    [WindowFact]
    public void Each_hint_is_read_whole_and_lies_on_nothing_else_in_any_window()
    {
        EnterValley(isOnline: false);
        Until(() => Find(GAME + "lesson").SceneObject.ActiveSelf, "the first lesson");
        // The longest of what else may stand there.
        HeroControl.RunScript("""
            local hint, tutorial, view = require("hint"), require("ui.tutorial"), require("view")
            local valley = view.new(Engine.SceneObject.Find("Windows/valley").Transform)
            for i = 1, 6 do require("messages").addTalk(("A line that goes on and on from side to side "):rep(3) .. i) end
            for i = 1, 3 do valley:setText(("blessings/%d/name"):format(i), "Stone's Weight") end
            valley:setText("warning", require("texts").slowConnection)
            valley:setText("skill/name", "Updraft")
            valley:setText("skill/text", require("texts").skills[104][2])

            lines = { lessons = {}, hints = {} }
            local function add(text) table.insert(lines.hints, (text:gsub("%%s", "Windling of the Ridge"))) end
            for _, language in ipairs({ "en", "cn" }) do
                local texts = require("texts." .. language)
                for _, name in ipairs({ "stone", "walk", "look", "strike", "talk", "roll" }) do
                    table.insert(lines.lessons, texts.lessons[name])
                    if texts.lessons[name].touch then table.insert(lines.lessons, { text = texts.lessons[name].touch }) end
                end
                for _, words in pairs(texts.quest) do table.insert(lines.lessons, { words[1], text = words.text:format(3) }) end
                add(texts.storyEnds)
                for _, gain in pairs(texts.gains) do
                    add(texts.itemWorn:gsub("%%s", "Wanderer's Kite", 1):gsub("%%s", (gain:format(50):gsub("%%", "%%%%"))))
                end
                for _, name in ipairs({ "roadblock", "fallenTree", "itemStolen", "itemReturned", "itemBrought", "tooFar", "noWay",
                    "noFoe", "gateBarred", "gateIsExit", "nothingForKey", "noHorse", "isPassenger", "ownedBy",
                    "driverFlew", "notSaved", "notRead" }) do
                    add(texts[name])
                end
                for _, text in pairs(texts.driverLeft) do add(text) end
                for _, name in ipairs({ "cairnWarning", "cairnGrow", "cairnDodge", "cairnBeaten", "cairnRests" }) do
                    add(texts.said:format(texts.squire, (texts[name]:gsub("%%d", "3"))))
                end
                for _, text in pairs(texts.codes) do add(text) end
            end
            function tell(number)
                -- The player reads one of both at a time.
                valley:setVisible("lesson", true)
                tutorial.showLine(valley, lines.lessons[(number - 1) % #lines.lessons + 1])
                hint.showBrief(lines.hints[number])
                return #lines.hints
            end
            """);
        var wrong = new List<string>();
        foreach ((int width, int height) in ((int, int)[])
            [(500, 800), (800, 600), (1024, 600), (1136, 640), (1280, 800), (1500, 900), (1920, 1080), (2560, 1080)])
        {
            Screen.Resize(width, height);
            Until(() => (Screen.Width, Screen.Height) == (width, height), "the window's size");
            Step(5);
            int count = 1;
            for (int number = 1; number <= count; number++)
            {
                count = Tell(number);
                Step(2);
                foreach (string problem in Look())
                    wrong.Add($"{width} x {height}: {problem}");
                if (number % 9 == 4)
                    SavePicture($"hints {width} {number}");
            }
        }
        Assert.True(wrong.Count == 0, string.Join('\n', wrong.Distinct()));
    }

    /// <summary>In one direction or both, while both stand there.</summary>
    [WindowFact]
    public void Messages_and_news_fit_their_ground_however_the_player_drags_the_window()
    {
        const string LINES = GAME + "messages/lines", GROUND = GAME + "messages/ground", NEWS = WINDOWS + "notice/panel/text/view/words";
        EnterValley(isOnline: false);
        // In each of them it takes two lines.
        HeroControl.RunScript(
            "require('messages').addTalk('A line that goes on and on from side to side, and on and on, so that it takes two')");
        Step(3);
        HeroControl.RunScript(
            """require("ui.notice"):open({ title = { en = "News" }, text = { en = ("It goes on and on. "):rep(99) } })""");
        HeroControl.RunScript("""require("view").new(Engine.SceneObject.Find("Windows/valley").Transform):setVisible("messages", true)""");
        foreach ((int width, int height) in ((int, int)[])[(1280, 800), (2000, 800), (800, 1000), (1280, 800)])
        {
            Screen.Resize(width, height);
            Until(() => (Screen.Width, Screen.Height) == (width, height), "the window's size");
            Step(10);
            Rect lines = PlaceOf(LINES), ground = PlaceOf(GROUND);
            Assert.True(lines.XMin >= ground.XMin && lines.XMax <= ground.XMax && lines.YMax <= ground.YMax,
                $"{width} x {height}: {lines} on {ground}");
            Text news = Find(NEWS + "/text").GetComponent<Text>()!;
            Assert.Equal(news.PreferredHeight, Find(NEWS).Rect.Height, 0.5f);
        }
    }

    private static int Tell(int number)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using LuaFunction tell = globals.Get<LuaFunction>("tell");
        return tell.CallWithResult<int, int>(number);
    }

    private static IEnumerable<string> Look()
    {
        Text lesson = Find(GAME + "lesson/text").GetComponent<Text>()!, hint = Find(HINT + "panel/text").GetComponent<Text>()!;
        Rect lessonPlace = PlaceOf(GAME + "lesson"), hintPlace = PlaceOf(HINT + "panel");
        if (hint.PreferredHeight > hint.Rect.Rect.Height)
            yield return $"\"{hint.Value}\" is cut";
        if (lesson.PreferredWidth > lesson.Rect.Rect.Width + 1)
            yield return $"\"{lesson.Value}\" is cut";
        foreach ((string text, Rect place) in ((string, Rect)[])[(lesson.Value, lessonPlace), (hint.Value, hintPlace)])
            if (place.XMin < 0 || place.YMin < 0 || place.XMax > Screen.Width || place.YMax > Screen.Height)
                yield return $"\"{text}\" leaves the window";
        foreach (string other in mAroundLesson)
            if (Overlap(PlaceOf(GAME + other), lessonPlace))
                yield return $"\"{lesson.Value}\" lies on {other}";
        foreach (string other in mAroundHint)
            if (Overlap(PlaceOf(GAME + other), hintPlace))
                yield return $"\"{hint.Value}\" lies on {other}";
        // Its own place, to which it still slides.
        if (Overlap(PlaceOf(GAME + "defeat/title"), PlaceOf("Hints/hint")))
            yield return $"\"{hint.Value}\" lies on the defeat: {PlaceOf("Hints/hint")}";
    }

    private static bool Overlap(Rect a, Rect b) => a.XMin < b.XMax && b.XMin < a.XMax && a.YMin < b.YMax && b.YMin < a.YMax;

    private static RectTransform Find(string path) => (RectTransform)SceneObject.Find(path)!.Transform;

    /// <summary>In pixels; of a text that stands alone only its letters.</summary>
    private static Rect PlaceOf(string path)
    {
        RectTransform part = Find(path);
        Rect room = part.Rect;
        Text? text = part.GetComponent<Text>();
        if (text != null)
        {
            Vector2 size = Vector2.Min(new(text.PreferredWidth, text.PreferredHeight), room.Size);
            var align = new Vector2((int)text.Align % 3, 2 - (int)text.Align / 3) / 2;
            Vector2 low = new Vector2(room.XMin, room.YMin) + (room.Size - size) * align;
            room = new(low.X, low.Y, size.X, size.Y);
        }
        Vector3 from = part.TransformPoint(new(room.XMin, room.YMin, 0)), to = part.TransformPoint(new(room.XMax, room.YMax, 0));
        return new(from.X, from.Y, to.X - from.X, to.Y - from.Y);
    }
}
