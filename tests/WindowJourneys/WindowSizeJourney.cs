using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Lua;

namespace Kestrun.Journeys;

/// <summary>The game's interface in windows of many sizes.</summary>
public sealed class WindowSizeJourney : WindowJourney
{
    private const string HINT = "Hints/hint/", GAME = WINDOWS + "valley/";

    /// <summary>Parts of the game's window that can be visible together with a hint, and together with a lesson of the tutorial.</summary>
    private static readonly string[] mPartsBesideHint =
    [
        "own/portrait", "own/life", "own/progress", "target/portrait", "target/life", "guardian/life", "menu", "warning",
        "blessings/1/name", "blessings/2/name", "blessings/3/name",
    ];
    private static readonly string[] mPartsBesideLesson =
        [.. mPartsBesideHint, "skills", "skill", "messages", "place/name", "defeat/title", "touch/stick", "touch/take", "touch/next"];

    [WindowFact]
    public void During_a_talk_both_speakers_are_fully_visible_in_a_narrow_window()
    {
        HeroEntity hero = EnterValley(isOnline: false);
        Screen.Resize(500, 800);
        Until(() => FindNearby<NpcData>().Any(), "the trader");
        NpcData trader = FindNearby<NpcData>().First();
        // The hero talks to the trader from three sides.
        foreach (float angle in (float[])[0, 2, 4])
        {
            (float x, float z) = MathF.SinCos(angle);
            Vector3 position = trader.coreData.position + new Vector3(x, 0, z) * 3;
            KxLuaWrapper.RolePosition(hero.id, position.X, position.Y, position.Z);
            Step(20);
            HeroControl.RunScript($"require('play.task').approach(require('entities').all[{trader.id}])");
            WaitForWindow("talk");
            Step(60);
            SavePicture($"talk {angle}");
            Vector3 halfWidth = Camera.Main!.Transform.Right * 0.7f;
            foreach (Vector3 speaker in (Vector3[])[hero.position, trader.coreData.position])
            {
                Assert.InRange(Camera.Main.WorldToViewport(speaker - halfWidth).X, 0, 1);
                Assert.InRange(Camera.Main.WorldToViewport(speaker + halfWidth).X, 0, 1);
            }
            Press(Key.Escape);
            WaitUntilClosed("talk");
        }
    }

    /// <summary>Shows every hint and every lesson of the tutorial, in both languages.</summary>
    [WindowFact]
    public void Hints_and_lessons_are_complete_and_cover_nothing_else_in_windows_of_any_size()
    {
        const int PICTURE_INTERVAL = 9;
        EnterValley(isOnline: false);
        Until(() => Find(GAME + "lesson").SceneObject.ActiveSelf, "the first lesson");
        FillOtherParts();
        PrepareLines();

        var problems = new List<string>();
        foreach ((int width, int height) in ((int, int)[])
            [(500, 800), (800, 600), (1024, 600), (1136, 640), (1280, 800), (1500, 900), (1920, 1080), (2560, 1080)])
        {
            ResizeWindow(width, height);
            // The first call of ShowLines returns how many hints there are.
            int hintCount = 1;
            for (int number = 1; number <= hintCount; number++)
            {
                hintCount = ShowLines(number);
                Step(2);
                foreach (string problem in FindProblems())
                    problems.Add($"{width} x {height}: {problem}");
                bool hasPicture = number % PICTURE_INTERVAL == 0;
                if (hasPicture)
                    SavePicture($"hints {width} {number}");
            }
        }
        Assert.True(problems.Count == 0, string.Join('\n', problems.Distinct()));
    }

    /// <summary>Fills all other parts of the game's window with the longest texts that they can have.</summary>
    private static void FillOtherParts() => HeroControl.RunScript("""
        local view = require("view")
        local valley = view.new(Engine.SceneObject.Find("Windows/valley").Transform)
        for i = 1, 6 do require("messages").addTalk(("A line that goes on and on from side to side "):rep(3) .. i) end
        for i = 1, 3 do valley:setText(("blessings/%d/name"):format(i), "Stone's Weight") end
        valley:setText("warning", require("texts").slowConnection)
        valley:setText("skill/name", "Updraft")
        valley:setText("skill/text", require("texts").skills[104][2])
        """);

    /// <summary>
    /// Collects the texts of all hints and lessons, with the longest values in place of "%s" and "%d". Defines the function that
    /// <see cref="ShowLines"/> calls.
    /// </summary>
    private static void PrepareLines() => HeroControl.RunScript("""
        local hint, tutorial, view = require("hint"), require("ui.tutorial"), require("view")
        local valley = view.new(Engine.SceneObject.Find("Windows/valley").Transform)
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
        -- Shows a hint and a lesson, and returns the number of all hints.
        function showLines(number)
            valley:setVisible("lesson", true)
            tutorial.showLine(valley, lines.lessons[(number - 1) % #lines.lessons + 1])
            hint.showBrief(lines.hints[number])
            return #lines.hints
        end
        """);

    /// <summary>The window becomes wider, higher and smaller while the player sees the messages and the news.</summary>
    [WindowFact]
    public void Messages_and_news_fit_their_background_after_the_window_was_resized()
    {
        const string LINES = GAME + "messages/lines", BACKGROUND = GAME + "messages/ground";
        const string NEWS = WINDOWS + "notice/panel/text/view/words";
        EnterValley(isOnline: false);
        // In each of the window's sizes, this message takes two lines.
        HeroControl.RunScript(
            "require('messages').addTalk('A line that goes on and on from side to side, and on and on, so that it takes two')");
        Step(3);
        // The window with the news hides the messages, so show them again.
        HeroControl.RunScript(
            """require("ui.notice"):open({ title = { en = "News" }, text = { en = ("It goes on and on. "):rep(99) } })""");
        HeroControl.RunScript(
            """require("view").new(Engine.SceneObject.Find("Windows/valley").Transform):setVisible("messages", true)""");
        foreach ((int width, int height) in ((int, int)[])[(1280, 800), (2000, 800), (800, 1000), (1280, 800)])
        {
            ResizeWindow(width, height);
            Rect lines = GetRect(LINES), background = GetRect(BACKGROUND);
            Assert.True(lines.XMin >= background.XMin && lines.XMax <= background.XMax && lines.YMax <= background.YMax,
                $"{width} x {height}: {lines} on {background}");
            Text news = Find(NEWS + "/text").GetComponent<Text>()!;
            Assert.Equal(news.PreferredHeight, Find(NEWS).Rect.Height, 0.5f);
        }
    }

    /// <summary>Shows the hint and the lesson with this number, and returns how many hints there are.</summary>
    private static int ShowLines(int number)
    {
        using LuaTable globals = GlobalContext.luaManager.Machine!.GetGlobals();
        using LuaFunction showLines = globals.Get<LuaFunction>("showLines");
        return showLines.CallWithResult<int, int>(number);
    }

    /// <summary>Returns what is wrong with the present hint and lesson.</summary>
    private static IEnumerable<string> FindProblems()
    {
        Text lesson = Find(GAME + "lesson/text").GetComponent<Text>()!, hint = Find(HINT + "panel/text").GetComponent<Text>()!;
        Rect lessonRect = GetRect(GAME + "lesson"), hintRect = GetRect(HINT + "panel");
        if (hint.PreferredHeight > hint.Rect.Rect.Height)
            yield return $"\"{hint.Value}\" is cut";
        if (lesson.PreferredWidth > lesson.Rect.Rect.Width + 1)
            yield return $"\"{lesson.Value}\" is cut";
        foreach ((string text, Rect rect) in ((string, Rect)[])[(lesson.Value, lessonRect), (hint.Value, hintRect)])
        {
            bool isInWindow = rect.XMin >= 0 && rect.YMin >= 0 && rect.XMax <= Screen.Width && rect.YMax <= Screen.Height;
            if (!isInWindow)
                yield return $"\"{text}\" leaves the window";
        }
        foreach (string part in mPartsBesideLesson.Where(part => Overlap(GetRect(GAME + part), lessonRect)))
            yield return $"\"{lesson.Value}\" lies on {part}";
        foreach (string part in mPartsBesideHint.Where(part => Overlap(GetRect(GAME + part), hintRect)))
            yield return $"\"{hint.Value}\" lies on {part}";
        // The panel still moves to its position, which the parent object has already.
        if (Overlap(GetRect(GAME + "defeat/title"), GetRect("Hints/hint")))
            yield return $"\"{hint.Value}\" lies on the text about the defeat: {GetRect("Hints/hint")}";
    }

    private static bool Overlap(Rect a, Rect b) => a.XMin < b.XMax && b.XMin < a.XMax && a.YMin < b.YMax && b.YMin < a.YMax;

    private static RectTransform Find(string path) => (RectTransform)SceneObject.Find(path)!.Transform;

    /// <summary>Returns the pixels that an element covers. For a text these are only its letters.</summary>
    private static Rect GetRect(string path)
    {
        RectTransform element = Find(path);
        Rect rect = element.Rect;
        Text? text = element.GetComponent<Text>();
        if (text != null)
        {
            Vector2 size = Vector2.Min(new(text.PreferredWidth, text.PreferredHeight), rect.Size);
            // The alignments are numbered by rows from the upper left. This is 0, 0.5 or 1 from the left and from below.
            var alignment = new Vector2((int)text.Align % 3, 2 - (int)text.Align / 3) / 2;
            Vector2 corner = new Vector2(rect.XMin, rect.YMin) + (rect.Size - size) * alignment;
            rect = new(corner.X, corner.Y, size.X, size.Y);
        }
        Vector3 min = element.TransformPoint(new(rect.XMin, rect.YMin, 0)), max = element.TransformPoint(new(rect.XMax, rect.YMax, 0));
        return new(min.X, min.Y, max.X - min.X, max.Y - min.Y);
    }
}
