using System.Numerics;
using Engine;
using Kestrun.Data;
using Kestrun.Entity;
using Kestrun.UI;
using Lua;

namespace Kestrun.Journeys;

/// <content>Messages, hints, and signs for other entities.</content>
public sealed partial class ScriptsJourney
{
    /// <summary>Metres from the ground to the head of an entity, and to the name above it.</summary>
    private const float HEAD_HEIGHT = 1.6f, NAME_HEIGHT = 2.1f;

    private static Vector3 HeroPosition => SceneHelper.GetHeroData()!.coreData.position;

    /// <summary>The direction in which the camera looks over the ground.</summary>
    private static Vector3 CameraDirection => Vector3.Normalize(Camera.Main!.Transform.Forward with { Y = 0 });

    /// <summary>The texts of the signs at the edge of the screen that point to friends.</summary>
    private static IEnumerable<string> FriendSigns
    {
        get
        {
            var texts = new List<Text>();
            SceneObject.Find("Windows/valley/signs")!.GetInChildren(texts);
            return texts.Select(text => text.Value).Order();
        }
    }

    [Fact]
    public void Many_news_dont_hide_the_chat_and_many_chat_messages_dont_hide_the_latest_news()
    {
        EnterValley();
        HeroControl.RunScript("""
            local messages = require("messages")
            messages.addTalk("Hello!")
            -- The second message replaces the first one, because both have the topic "blessing".
            local seconds = 20
            messages.add("You run faster.", seconds, "blessing")
            messages.add("You hit harder.", seconds, "blessing")
            """);
        Step(3);
        Assert.Equal("Hello!\nYou hit harder.", MessageText);

        // There isn't room for all of these news. They disappear sooner than the chat message.
        HeroControl.RunScript("for i = 1, 20 do require('messages').add('Something has happened: ' .. i) end");
        Step(3);
        Assert.StartsWith("Hello!\n", MessageText);
        Assert.EndsWith(": 20", MessageText);
        Until(() => MessageText == "Hello!", "the end of the news");

        HeroControl.RunScript("""
            local messages = require("messages")
            for i = 1, 30 do messages.addTalk("And then: " .. i) end
            messages.add("You run faster.")
            messages.addTalk("And so on.")
            """);
        Step(3);
        Assert.EndsWith(": 30\nYou run faster.\nAnd so on.", MessageText);
    }

    /// <summary>The server sends the positions of friends that the client doesn't know itself.</summary>
    [Fact]
    public void Signs_point_to_friends_who_are_far_away_or_in_another_place()
    {
        EnterValley();
        // The position is in centimetres: 60 metres to the east.
        HeroControl.RunScript($$"""
            local server, routines, own = require("server"), require("routines"), require("entities").getHero()
            local pos = { x = own.x * 100 + 6000, y = 0, z = own.z * 100 }
            routines.start(function()
                while not areGone do
                    server.raise("Roams", { eid = 7, name = "Dov", place = {{VALLEY}}, pos = pos })
                    server.raise("Roams", { eid = 8, name = "Anna", place = {{HOLLOW}}, pos = pos })
                    routines.wait(1)
                end
            end)
            """);
        Until(() => FriendSigns.SequenceEqual(["Anna (The Hollow)", "Dov (60 m)"]), "both signs");

        // The sign for a player who leaves the game disappears at once, and others some time after the server's last event.
        HeroControl.RunScript("areGone = true require('server').raise('Went', { name = 'Anna', place = 0 })");
        Step(2);
        Assert.Equal(["Dov (60 m)"], FriendSigns);
        Until(() => !FriendSigns.Any(), "the end of all signs");
    }

    [Fact]
    public void A_friend_has_a_sign_only_while_the_name_is_out_of_view()
    {
        EnterValley();
        Vector3 position = FindPositionWithVisibleName();
        long friend = CreateFriend(position);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name");
        // In this time, the server sends the friend's position several times.
        const int FRAMES = 90;
        for (int frame = 0; frame < FRAMES; frame++)
        {
            Step();
            Assert.Empty(FriendSigns);
        }

        Vector3 behindCamera = position - 6 * CameraDirection;
        KxLuaWrapper.RolePosition(friend, behindCamera.X, behindCamera.Y, behindCamera.Z);
        Until(() => FriendSigns.SequenceEqual(["Dov"]), "the sign");
        Assert.False(KxLuaWrapper.IsNameReadable(friend));

        // As soon as the name can be read again, the sign disappears, because it would cover the name.
        KxLuaWrapper.RolePosition(friend, position.X, position.Y, position.Z);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name again");
        Step();
        Assert.Empty(FriendSigns);
    }

    /// <summary>
    /// A defeated friend has a mark with the key to help. If the messages cover the friend's name, for example, there is also a
    /// sign with the name.
    /// </summary>
    [Fact]
    public void The_sign_for_a_friend_does_not_repeat_the_key_that_is_on_the_mark_above_the_friend()
    {
        EnterValley();
        Vector3 position = HeroPosition + Camera.Main!.Transform.Right * 2;
        long friend = CreateFriend(position);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name");
        HeroControl.RunScript($"require('entities').all[{friend}].isDead = true");

        // Cover the friend's name with a panel, so that a sign appears.
        var window = new SceneObject("window", typeof(Canvas));
        var panel = new SceneObject("panel", typeof(RectTransform), typeof(Image));
        panel.Transform.SetParent(window.Transform, keepWorld: false);
        Vector3 nameInPicture = Camera.Main.WorldToViewport(position + NAME_HEIGHT * Vector3.UnitY);
        ((RectTransform)panel.Transform).AnchoredPosition =
            (nameInPicture.AsVector2() - new Vector2(0.5f)) * new Vector2(Screen.Width, Screen.Height);

        Until(() => FriendSigns.Any(), "the friend's sign");
        // The sign has only the name, and not also the key.
        Assert.Equal(["Dov"], FriendSigns);
        Assert.NotNull(SceneObject.Find($"HudCamera/{friend}/mark"));
    }

    [Fact]
    public void A_shade_that_walks_to_a_friend_isnt_refused_when_the_friend_comes_near()
    {
        // The friend comes so near that the scripts would refuse to begin a walk to the friend. The shade still has to walk on, because it
        // stops only 2 metres before the friend.
        const float METRES_TO_MEETING_POINT = 2.5f, MAX_METRES_AT_END = 2.2f;
        EnterValley();
        Vector3 behindCamera = FindPositionWithVisibleName() - 6 * CameraDirection;
        long friend = CreateFriend(behindCamera);
        Until(() => FriendSigns.Any(), "the friend");

        HeroControl.Data.coreProp.SetProp(PropDefine.isSoul, 1);
        HeroControl.RunScript($"local friends = require('play.friends') friends.goTo(friends.all[{friend}])");
        Step(5);
        // From now on, a refusal is an error, which fails the test.
        HeroControl.RunScript("require('play.actions').refuse = function() error('refused') end");
        Vector3 start = HeroPosition;
        Vector3 meetingPoint = start + Vector3.Normalize(behindCamera - start) * METRES_TO_MEETING_POINT;
        KxLuaWrapper.RolePosition(friend, meetingPoint.X, meetingPoint.Y, meetingPoint.Z);

        Until(() => Vector3.Distance(HeroPosition, meetingPoint) < MAX_METRES_AT_END, "the shade beside the friend");
    }

    /// <param name="isKnownAtFirst">False if the client only knows the friend's position when the player clicks the sign.</param>
    /// <param name="isDefeatedAtFirst">False if the friend is defeated while the hero is on the way.</param>
    [Theory]
    [InlineData(true, true)]
    [InlineData(true, false)]
    [InlineData(false, true)]
    public void The_sign_of_a_defeated_friend_below_a_cliff_leads_the_hero_down_to_help(bool isKnownAtFirst, bool isDefeatedAtFirst)
    {
        Vector3 meadow = new(12.1f, 0, -4.7f);
        EnterValley();
        HeroControl.Hero.UpdateToPoint(HeroControl.Cliff);
        Step(30);
        HeroControl.RunScript($$"""
            require("play.helping").start = function(entity) helped = entity end
            friend = { id = 0, name = "Dov", place = {{VALLEY}}, x = {{meadow.X}}, y = {{meadow.Y}}, z = {{meadow.Z}} }
            """);
        if (isKnownAtFirst)
            CreateFriendOnMeadow();
        if (isKnownAtFirst && isDefeatedAtFirst)
            DefeatFriend();

        // A click on the sign calls this function.
        HeroControl.RunScript("require('play.friends').goTo(friend)");
        Step(5);
        if (!isKnownAtFirst)
            CreateFriendOnMeadow();
        if (!isKnownAtFirst || !isDefeatedAtFirst)
            DefeatFriend();

        Until(() => HeroControl.CheckScript("helped ~= nil and helped.id == friend.id"), "the help");

        void CreateFriendOnMeadow()
        {
            long id = SceneHelper.CreateEntity(EntityType.Player, 1, meadow, "Dov", bRobot: false, aiName: "");
            Until(() => SceneHelper.GetObjectById<PlayerEntity>(id) is { isActive: true }, "the friend");
            HeroControl.RunScript($"friend.id = {id}");
        }

        void DefeatFriend()
        {
            HeroControl.RunScript("Kestrun.KxLuaWrapper.UpdateEntityProp(friend.id, 'hp', 0)");
            Until(() => HeroControl.CheckScript("require('entities').all[friend.id].isDead"), "the friend's defeat");
        }
    }

    [Fact]
    public void A_hero_who_stops_inside_another_player_steps_aside()
    {
        const float BODY_WIDTH = 1;
        EnterValley();
        long friend = CreateFriend(HeroPosition + 3 * CameraDirection);
        Until(() => SceneHelper.GetObjectById<PlayerEntity>(friend) is { isActive: true }, "the friend");

        Input.Simulate.Press(Key.W, down: true);
        Step(15);
        Input.Simulate.Press(Key.W, down: false);
        Vector3 position = HeroPosition;
        KxLuaWrapper.RolePosition(friend, position.X, position.Y, position.Z);

        Until(() => Vector3.Distance(HeroPosition, position) > BODY_WIDTH, "the hero beside the friend");
    }

    [Fact]
    public void A_hero_who_takes_a_short_step_by_key_stays_close_to_a_person()
    {
        const int TRADER = 41;
        // In metres.
        const float CLOSE = 0.5f, TOLERANCE = 0.1f;
        EnterValley();
        long trader = SceneHelper.CreateEntity(EntityType.Npc, TRADER, HeroPosition + 3 * CameraDirection, null, bRobot: false, aiName: "");
        Until(() => SceneHelper.GetObjectById<NpcEntity>(trader) is { isActive: true }, "the trader");

        Input.Simulate.Press(Key.W, down: true);
        Step(3);
        Input.Simulate.Press(Key.W, down: false);
        Step(3);
        Vector3 position = HeroPosition;
        Vector3 traderPosition = position + CLOSE * CameraDirection;
        KxLuaWrapper.RolePosition(trader, traderPosition.X, traderPosition.Y, traderPosition.Z);
        Step(60);

        Assert.InRange(Vector3.Distance(HeroPosition, position), 0, TOLERANCE);
    }

    [Fact]
    public void The_pet_of_another_player_has_no_name_above_it()
    {
        const int KESTREL = 401;
        EnterValley();
        long friend = CreateFriend(HeroPosition + 3 * CameraDirection);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name");
        HeroControl.RunScript("""
            local caption = require("caption")
            local create = caption.create
            namedEntities = {}
            function caption.create(kind, id)
                if kind == "name" then namedEntities[id] = true end
                return create(kind, id)
            end
            """);

        var core = (PetCoreData)SceneHelper.CreateEntityCoreData(EntityType.Pet, KESTREL, isRobot: false, aiName: "")!;
        core.belongID = friend;
        core.position = HeroPosition;
        long pet = GlobalContext.sceneManager.CreateEntity(core);
        Until(() => HeroControl.CheckScript($"require('entities').all[{pet}] ~= nil"), "the pet");

        Assert.False(HeroControl.CheckScript($"namedEntities[{pet}] == true"));
    }

    [Fact]
    public void The_name_of_another_players_item_contains_the_names_of_the_player_and_the_item()
    {
        const int DRINKING_HORN = 12;
        EnterValley();
        long friend = CreateFriend(HeroPosition + 3 * CameraDirection);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name");
        HeroControl.RunScript("""
            local caption = require("caption")
            local setText = caption.setText
            function caption.setText(id, text, ...)
                lastText = text
                return setText(id, text, ...)
            end
            """);

        var core = (DropCoreData)SceneHelper.CreateEntityCoreData(EntityType.Drop, DRINKING_HORN, isRobot: false, aiName: "")!;
        core.ownerId = friend;
        core.position = HeroPosition;
        long item = GlobalContext.sceneManager.CreateEntity(core);
        Until(() => HeroControl.CheckScript($"require('entities').all[{item}] ~= nil"), "the item");

        Assert.True(HeroControl.CheckScript("lastText == \"Dov's Drinking Horn\""));
    }

    [Fact]
    public void Clicks_on_the_portrait_and_the_bars_of_the_selected_friend_dont_move_the_hero()
    {
        // Pixels between two of the tested points.
        const int DISTANCE = 3;
        EnterValley();
        long friend = CreateFriend(HeroPosition + 3 * CameraDirection);
        Until(() => KxLuaWrapper.IsNameReadable(friend), "the friend's name");
        HeroControl.RunScript($"require('play.target').choose(require('entities').all[{friend}])");
        Step(2);

        var target = (RectTransform)SceneObject.Find("Windows/valley/target")!.Transform;
        Rect area = target.Rect;
        var hits = new List<SceneObject>();
        for (float x = 1; x < area.Width; x += DISTANCE)
        {
            for (float y = 1; y < area.Height; y += DISTANCE)
            {
                EventSystem.Current!.RaycastAll(target.TransformPoint(new(area.X + x, area.Y + y, 0)).AsVector2(), hits);
                Assert.True(hits.Count > 0, $"A click at <{x}, {y}> reaches the world.");
            }
        }

        // A click that reached the world would give the hero a task, such as a walk.
        Click(SceneObject.Find("Windows/valley/target/portrait/level")!);
        Assert.False(HeroControl.CheckScript("require('play.task').isActive()"));
    }

    [Fact]
    public void A_click_on_the_name_in_the_news_about_a_friend_begins_a_message_to_the_friend()
    {
        EnterValley();
        ClickNameInNews("Dov");

        // The name stays visible while the player writes.
        Input.Simulate.Type("Hello!");
        Step(2);
        Assert.True(IsShown("valley/say/receiver"));
        Assert.Equal("To Dov alone:", SceneObject.Find("Windows/valley/say/receiver")!.GetComponent<Text>()!.Value);
    }

    /// <summary>Shows the news that a friend is in the valley, and clicks the friend's name there.</summary>
    private void ClickNameInNews(string name)
    {
        HeroControl.RunScript($"require('server').raise('Went', {{ name = '{name}', place = {VALLEY} }})");
        Until(() => MessageText.EndsWith("</a> is in the valley."), "the news");
        Step(2);

        // Only the name has another colour than the text. Click its last letter, from the lower right corner into the letter.
        KxLinkText messages = SceneObject.Find("Windows/valley/messages/lines")!.GetComponent<KxLinkText>()!;
        UIVertex corner = messages.Generator.Vertices.Last(vertex => vertex.Color != (Color32)messages.Color);
        Click(messages.Transform.TransformPoint(corner.Position + new Vector3(-2, 2, 0)).AsVector2());
    }

    [Fact]
    public void A_rejected_message_to_all_doesnt_make_a_private_text_public()
    {
        EnterValley();
        HeroControl.RunScript("require('play.chat').say = function(_, _, onReply) answer = onReply end");
        Press(Key.Enter);
        Input.Simulate.Type("Hi all!");
        Step(2);
        Press(Key.Enter);
        Step(2);

        // The player begins a private message before the server has rejected the first one.
        ClickNameInNews("Dov");
        Input.Simulate.Type("secret");
        Step(2);
        HeroControl.RunScript("answer({ retcode = 306 })");
        Step(2);

        // The rejected text returns to the input field, before the new one. Both are now for Dov alone.
        Assert.Equal("Hi all! secret", SceneObject.Find("Windows/valley/say")!.GetComponent<InputField>()!.Value);
        Assert.Equal("To Dov alone:", SceneObject.Find("Windows/valley/say/receiver")!.GetComponent<Text>()!.Value);
    }

    [Fact]
    public void A_click_on_the_messages_doesnt_move_the_hero_and_doesnt_end_writing()
    {
        EnterValley();
        HeroControl.RunScript("require('messages').addTalk('Dov is in the valley.')");
        Until(() => IsShown("valley/messages/ground"), "the message");
        SceneObject background = SceneObject.Find("Windows/valley/messages/ground")!;

        Click(background);
        Assert.False(HeroControl.CheckScript("require('play.task').isActive()"));

        Press(Key.Enter);
        Input.Simulate.Type("Hello, ");
        Step(2);
        Click(background);
        Step(2);
        Input.Simulate.Type("Dov!");
        Step(2);
        Assert.True(IsShown("valley/say"));
        Assert.Equal("Hello, Dov!", SceneObject.Find("Windows/valley/say")!.GetComponent<InputField>()!.Value);
        Assert.False(HeroControl.CheckScript("require('play.task').isActive()"));
    }

    /// <summary>Returns a position just below the picture, so that only the name above an entity's head is visible there.</summary>
    private static Vector3 FindPositionWithVisibleName()
    {
        Camera camera = Camera.Main!;
        Vector3 position = HeroPosition;
        while (camera.WorldToViewport(position + HEAD_HEIGHT * Vector3.UnitY).Y > 0)
            position -= CameraDirection * 0.05f;
        Assert.True(camera.WorldToViewport(position + NAME_HEIGHT * Vector3.UnitY).Y > 0.03f);
        return position;
    }

    [Fact]
    public void The_sign_for_a_friend_at_the_edge_of_the_picture_is_at_head_height_and_leads_there()
    {
        // Just outside the picture, whose right edge is at 1.
        const float RIGHT_EDGE = 1.01f;
        EnterValley();
        Camera camera = Camera.Main!;
        Vector3 position = HeroPosition;
        while (GetHeadInPicture().X < RIGHT_EDGE)
            position += camera.Transform.Right * 0.05f;
        CreateFriend(position);
        Until(() => FriendSigns.Any(), "the sign");
        Step(30);

        Transform arrow = SceneObject.Find("Windows/valley/signs")!.GetInChildren<Text>()!.Transform.Parent!.Find("arrow")!;
        Assert.InRange(arrow.Position.Y / Screen.Height - GetHeadInPicture().Y, 0, 0.1f);
        Click(arrow.SceneObject);
        Until(() => Vector3.Distance(HeroPosition, position) < 2.5f, "the hero beside the friend");

        Vector2 GetHeadInPicture() => camera.WorldToViewport(position + HEAD_HEIGHT * Vector3.UnitY).AsVector2();
    }

    /// <summary>Creates a player, and repeats the server's events about them.</summary>
    private static long CreateFriend(Vector3 position)
    {
        long id = SceneHelper.CreateEntity(EntityType.Player, 1, position, "Dov", bRobot: false, aiName: "");
        HeroControl.RunScript($$"""
            local server, routines = require("server"), require("routines")
            local pos = { x = {{(int)(position.X * 100)}}, y = 0, z = {{(int)(position.Z * 100)}} }
            routines.start(function()
                while true do
                    server.raise("Roams", { eid = {{id}}, name = "Dov", place = {{VALLEY}}, pos = pos })
                    routines.wait(1)
                end
            end)
            """);
        return id;
    }

    [Fact]
    public void Warnings_about_attacks_are_shown_even_when_the_client_shows_no_more_effects()
    {
        const int RAM_CHARGE = 301, GUST = 302;
        // The row of the table "monster".
        const int WINDLING = 22;
        EnterValley();
        // The client now counts more visible effects than it allows, so it shows no others.
        for (int i = 0; i < 100; i++)
            GlobalContext.performManager.EffectChange(isActive: true);
        Assert.False(SceneHelper.CanShowEffect());
        // The ram is there already. The windling appears 4 metres to the west of the hero.
        HeroControl.RunScript($"windling = Kestrun.KxLuaWrapper.CreateEntity({EntityType.Monster}, {WINDLING}, x - 4, y, z)");
        Step(5);

        UseSkill("ram", RAM_CHARGE);
        WaitForEffect("warning_ram");

        UseSkill("windling", GUST);
        WaitForEffect("warning_gust");
        WaitForEffect("warning_gust_on");

        void UseSkill(string monster, int skill) => HeroControl.RunScript($"""
            local directionX, directionY, directionZ = 0, 0, 1
            local level, noTarget, hasNextSkill = 1, -1, false
            Kestrun.KxLuaWrapper.RoleSkill(
                {monster}, {skill}, directionX, directionY, directionZ, level, noTarget, hasNextSkill)
            """);

        void WaitForEffect(string name) =>
            Until(() => SceneObject.Find("EffectContainer/" + name).OrNull()?.ActiveInHierarchy == true, name);
    }

    /// <summary>The client uses the objects of removed texts again. Their old offset must not stay.</summary>
    [Fact]
    public void The_sign_above_a_thief_has_the_right_position_after_other_texts_were_removed()
    {
        EnterValley();
        HeroControl.RunScript("""
            local wrapper = Kestrun.KxLuaWrapper
            local NO_ENTITY, TEXT, LOWER_CENTER = 0, 0, 7
            for _ = 1, 50 do
                local text = wrapper.CreateEntityHudMesh("mark", NO_ENTITY, TEXT, LOWER_CENTER)
                wrapper.SetHudMeshAnchorOffset(text, 0, 3)
                wrapper.DestroyHudMesh(text)
            end
            -- The scripts show any monster as a thief if the server says so.
            require("server").raise("Robbed", { eid = ram, itemId = 12, name = "Dov" })
            """);
        Step(2);

        // The sign consists of several parts at one position.
        using LuaTable globals = mMachine.GetGlobals();
        Transform plate = SceneObject.Find($"HudCamera/{globals["ram"]}")!.Transform;
        Assert.Single(Enumerable.Range(0, plate.ChildCount).Select(plate.GetChild)
            .Where(part => part.SceneObject.Name == "mark").Select(part => part.Position).Distinct());
    }

    [Fact]
    public void Signs_dont_cover_the_hero_whether_names_are_shown_or_not()
    {
        EnterValley();
        foreach (int areNamesShown in (int[])[1, 0])
        {
            HeroControl.RunScript($"require('settings').set('showNames', {areNamesShown})");
            Step(5);
            Vector3 chest = Camera.Main!.WorldToViewport(HeroPosition + Vector3.UnitY);
            Vector2 position = chest.AsVector2() * new Vector2(Screen.Width, Screen.Height);
            // A sign that would cover the hero's chest gets another position.
            const int SIGN_SIZE = 10;
            Vector2 freePosition = KxLuaWrapper.FindFreePosition(position.X, position.Y, SIGN_SIZE, SIGN_SIZE);
            Assert.True(Vector2.Distance(position, freePosition) > 5, $"names: {areNamesShown}");
        }
    }

    /// <summary>Without this limit, six such messages took more than a gigabyte of memory, and a second each.</summary>
    [Fact]
    public void Very_long_names_and_messages_are_cut()
    {
        const int MAX_LENGTH = 200;
        EnterValley();
        string longText = new('好', 40_000);
        long id = SceneHelper.CreateEntity(EntityType.Player, 1, new(10, 0, 5), longText, bRobot: false, aiName: "");
        Until(() => GlobalContext.sceneManager.GetObjectById<PlayerEntity>(id) is { isActive: true }, "another player");
        HeroControl.RunScript($$"""
            assert(utf8.len(require("entities").all[{{id}}].name) == {{MAX_LENGTH}})
            require("server").raise("Said", { eid = 1, name = "Ann", text = "{{longText}}" })
            """);
        Until(() => MessageText.Contains("好", StringComparison.Ordinal), "the message");
        Assert.Equal(MAX_LENGTH, MessageText.Count(letter => letter == '好'));
    }

    [Fact]
    public void Formatting_in_the_names_of_players_has_no_effect()
    {
        EnterValley();

        HeroControl.RunScript("require('server').raise('Fell', { eid = 1, name = '<size=90>Ann' })");

        Until(() => MessageText.Contains("‹size=90>Ann", StringComparison.Ordinal), "the name with its brackets");
    }

    [Fact]
    public void Important_hints_stay_until_the_player_has_read_them_and_other_texts_wait()
    {
        const string FIRST = "A windling has stolen something of yours!", SECOND = "And this is what came of it.";
        EnterValley();
        Assert.True(mMachine.Run($$"""
            local hint = require("hint")
            hint.showBrief("Too far away")
            hint.showImportant("{{FIRST}}")
            hint.showImportant("{{SECOND}}")
            -- A hint that already waits is shown only once.
            hint.showImportant("{{SECOND}}")
            hint.showBrief("No way leads there")
            """));

        Step(60);
        Assert.Equal(FIRST, HintText);
        // The brief hint is shown among the messages instead.
        Assert.Contains("No way leads there", MessageText);
        Assert.Equal(0, GetAlphaOfPlaceName());
        Until(() => HintText == SECOND, "the second hint");
        Assert.Equal(0, GetAlphaOfPlaceName());
        Until(() => HintText is null, "the end of the hints");
        Until(() => GetAlphaOfPlaceName() == 1, "the place's name");

        static float GetAlphaOfPlaceName() => SceneObject.Find("Windows/valley/place")!.GetComponent<CanvasGroup>()!.Alpha;
    }
}
