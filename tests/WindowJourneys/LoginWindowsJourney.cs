using Engine;

namespace Kestrun.Journeys;

/// <summary>Goes through the windows up to the heroes.</summary>
public sealed class LoginWindowsJourney : WindowJourney
{
    [WindowFact]
    public void A_player_makes_a_hero_goes_back_and_finds_her_again()
    {
        StartGame();
        WaitForWindow("notice");
        SavePicture("notice");
        Press(Key.Enter);
        WaitUntilClosed("notice");
        SavePicture("login");
        Until(() => SceneObject.Find("AudioBgm")!.GetComponent<AudioSource>()!.IsPlaying, "the music");

        Click("login/panel/server");
        WaitForWindow("servers");
        SavePicture("servers");
        Press(Key.Escape);
        WaitUntilClosed("servers");
        Click("login/settings");
        WaitForWindow("settings");
        Click("settings/panel/choices/frames/frames60");
        Assert.Equal(60, Time.TargetRate);
        SavePicture("settings");
        Click("settings/panel/close");
        WaitUntilClosed("settings");

        Click("login/panel/account");
        TypeText("a!");
        Press(Key.Enter);
        Step();
        Assert.Contains("!", GetText("login/panel/problem"));
        SavePicture("login refused");
        Press(Key.Backspace);
        TypeText("nna");
        Press(Key.Enter);

        WaitForWindow("create");
        Step(50);
        SavePicture("create");
        Click("create/panel/archer");
        Step(30);
        SavePicture("create archer");
        Click("create/panel/name");
        TypeText("Wren");
        Click("create/panel/create");
        WaitForWindow("valley");
        SavePicture("valley");
        WriteTooMuch();
        CoverScreen();
        Click("menu/panel/quit");
        WaitForWindow("question");
        SavePicture("quit");
        Press(Key.Escape);
        WaitUntilClosed("question");
        Click("menu/panel/heroes");
        WaitForWindow("roles");

        Click("roles/back");
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForWindow("login");
        Assert.Equal(60, Time.TargetRate);
        Assert.Equal("anna", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        Click("login/panel/enter");
        WaitForWindow("roles");
        Step(60);
        SavePicture("roles");
        Assert.Equal("Wren", GetText("roles/panel/roles/view/rows/row/name"));

        StopGameServers();
        Click("roles/panel/enter");
        WaitForWindow("login");
        SavePicture("thrown out");
        Assert.NotEmpty(GetText("login/panel/problem"));
    }

    /// <summary>He sees so, and nothing of it is lost before he has shortened it.</summary>
    private void WriteTooMuch()
    {
        Press(Key.Enter);
        TypeText(new string('a', 121));
        Press(Key.Enter);
        Step(3);
        Assert.Equal("1 too many", GetText("valley/say/count"));
        SavePicture("too much to say");
        Press(Key.Backspace);
        Assert.Equal("0 left", GetText("valley/say/count"));
        Press(Key.Enter);
        Until(() => !FindPart("valley/say").SceneObject.ActiveSelf, "the message's way");
    }

    /// <summary>The keys for it do nothing else, and clicks go on finding what they mean.</summary>
    private void CoverScreen()
    {
        (int Width, int Height) before = (Screen.Width, Screen.Height);
        Input.Simulate.Press(Key.LeftAlt, down: true);
        Press(Key.Enter);
        Input.Simulate.Press(Key.LeftAlt, down: false);
        Until(() => Screen.Width > before.Width, "a larger window");
        Step();
        Assert.False(FindPart("valley/say").SceneObject.ActiveSelf);
        Assert.Equal((float)Screen.Width / Screen.Height, Camera.Main!.Aspect, 0.01f);
        SavePicture("valley on the whole screen");
        Click("valley/menu");
        WaitForWindow("menu");
        SavePicture("menu on the whole screen");
        Click("menu/panel/choices/fullScreen");
        Until(() => (Screen.Width, Screen.Height) == before, "the window as it was");
        SavePicture("menu");
    }

    [WindowFact]
    public void A_player_makes_two_heroes_by_keys_alone()
    {
        OpenLoginWindow();
        Press(Key.Down);
        WaitForWindow("servers");
        // The last one is closed.
        Press(Key.Down);
        Press(Key.Down);
        Press(Key.Enter);
        Assert.Contains("Old Cairn", GetText("servers/panel/problem"));
        Press(Key.Up);
        Press(Key.Enter);
        WaitUntilClosed("servers");
        Assert.Equal("Kite Hill", GetText("login/panel/server/label"));
        // From the field over two buttons to the settings, and there over another one and the music.
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Tab);
        SavePicture("login by keys");
        Press(Key.Space);
        WaitForWindow("settings");
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Left);
        Assert.Equal(70, FindPart("settings/panel/choices/effects").GetComponent<Slider>()!.Value);
        SavePicture("settings by keys");
        Press(Key.Escape);
        WaitUntilClosed("settings");
        TypeText("anna");
        Press(Key.Enter);

        WaitForWindow("create");
        Press(Key.Down);
        TypeText("Wren");
        Press(Key.Enter);
        LeaveValley();
        Press(Key.Down);
        SavePicture("new hero by keys");
        Press(Key.Enter);
        WaitForWindow("create");
        TypeText("Wren");
        Press(Key.Enter);
        Assert.NotEmpty(GetText("create/panel/problem"));
        for (int i = 0; i < 4; i++)
            Press(Key.Backspace);
        TypeText("Rowan");
        Press(Key.Enter);
        LeaveValley();
        Assert.Equal([("Wren", 2), ("Rowan", 1)],
            GlobalContext.loginManager.playerList.Select(role => (role.name, role.prof)));

        Press(Key.Up);
        Press(Key.Enter);
        WaitForWindow("valley");
        Assert.Equal("Wren", GlobalContext.loginManager.playerInfo.name);
    }

    /// <summary>The last but one of the menu's buttons leads back.</summary>
    private void LeaveValley()
    {
        WaitForWindow("valley");
        Press(Key.Escape);
        WaitForWindow("menu");
        Input.Simulate.Press(Key.LeftShift, down: true);
        Press(Key.Tab);
        Press(Key.Tab);
        Input.Simulate.Press(Key.LeftShift, down: false);
        Press(Key.Space);
        WaitForWindow("roles");
    }

    /// <summary>Wherever one has clicked.</summary>
    [WindowFact]
    public void What_is_typed_always_reaches_the_field()
    {
        OpenLoginWindow();
        Click("login/backdrop");
        TypeText("an");
        Click("login/settings");
        WaitForWindow("settings");
        TypeText("x");
        Click("settings/panel/close");
        WaitUntilClosed("settings");
        Press(Key.Tab);
        TypeText("na");
        Assert.Equal("anna", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        Press(Key.Enter);
        WaitForWindow("create");
        Click("create/panel/archer");
        TypeText("Wren");
        Assert.Equal("Wren", FindPart("create/panel/name").GetComponent<InputField>()!.Value);
    }

    [WindowFact]
    public void A_message_of_the_client_is_seen_above_the_windows_and_takes_their_keys()
    {
        OpenLoginWindow();
        TypeText("anna");
        bool isConfirmed = false;
        CommonHelper.ShowMsgPanel("There are new files. The game starts again to load them.", () => isConfirmed = true);
        Step();
        TypeText("x");
        SavePicture("message");
        Press(Key.Enter);
        Assert.True(isConfirmed);
        Step();
        TypeText("b");
        Assert.Equal("annab", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        Assert.Null(SceneObject.Find(WINDOWS + "waiting"));
    }

    [WindowFact]
    public void A_server_that_doesnt_answer_is_told_where_the_player_looks_and_holds_him_no_longer_than_he_likes()
    {
        OpenLoginWindow();
        TypeText("anna");
        StopAnsweringLogins();
        Press(Key.Enter);
        Until(() => IsShown("waiting/cancel"), "the way back");
        SavePicture("waiting for long");
        Click("waiting/cancel");
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForWindow("login");
        Assert.Empty(GetText("login/panel/problem"));

        StopGameServers();
        Press(Key.Enter);
        Until(() => IsShown("waiting/panel"), "the wait circle");
        SavePicture("waiting");
        Press(Key.Tab);
        Until(() => GetText("login/panel/problem") != "", "an explanation");
        WaitUntilClosed("waiting");
        SavePicture("no answer");
        Press(Key.Escape);
        WaitForWindow("question");
        SavePicture("question");
        Press(Key.Enter);
        Assert.True(App.IsQuitting);
    }
}
