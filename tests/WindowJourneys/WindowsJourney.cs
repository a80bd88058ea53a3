/*
 * Plays from the login to the valley by mouse and keys, and checks what the windows show and where
 * typed text goes. The tests begin at the start of the game and alternate input with waits for a
 * window to open or go, because input sent too early would meet the wrong window. WriteTooMuch and
 * CoverScreen belong to the first test and need the valley to be open. LeaveValley takes the
 * keyboard test from there back to the list of heroes.
 */
using Engine;

namespace Kestrun.Journeys;

/// <summary>Goes through the windows up to the heroes.</summary>
public sealed class WindowsJourney : WindowJourney
{
    [WindowFact]
    public void A_player_makes_a_hero_goes_back_and_finds_her_again()
    {
        Start();
        UntilOpen("notice");
        Picture("notice");
        Press(Key.Enter);
        UntilGone("notice");
        Picture("login");
        Until(() => SceneObject.Find("AudioBgm")!.GetComponent<AudioSource>()!.IsPlaying, "the music");

        Click("login/panel/server");
        UntilOpen("servers");
        Picture("servers");
        Press(Key.Escape);
        UntilGone("servers");
        Click("login/settings");
        UntilOpen("settings");
        Click("settings/panel/choices/frames/frames60");
        Assert.Equal(60, Time.TargetRate);
        Picture("settings");
        Click("settings/panel/close");
        UntilGone("settings");

        Click("login/panel/account");
        // The login refuses this name and names the "!" as the reason. Backspace then removes just
        // that character, so "a" and "nna" make "anna".
        Write("a!");
        Press(Key.Enter);
        Step();
        Assert.Contains("!", TextOf("login/panel/problem"));
        Picture("login refused");
        Press(Key.Backspace);
        Write("nna");
        Press(Key.Enter);

        UntilOpen("create");
        Step(50);
        Picture("create");
        Click("create/panel/archer");
        Step(30);
        Picture("create archer");
        Click("create/panel/name");
        Write("Wren");
        Click("create/panel/create");
        UntilOpen("valley");
        Picture("valley");
        WriteTooMuch();
        CoverScreen();
        // CoverScreen has left the menu open, and this click needs it.
        Click("menu/panel/quit");
        UntilOpen("question");
        Picture("quit");
        Press(Key.Escape);
        UntilGone("question");
        Click("menu/panel/heroes");
        UntilOpen("roles");

        Click("roles/back");
        UntilScene(GlobalConstant.SCENE_LOADING);
        UntilOpen("login");
        // The frame rate chosen in the settings and the account's name must both outlast the way
        // back through the loading scene.
        Assert.Equal(60, Time.TargetRate);
        Assert.Equal("anna", Part("login/panel/account").GetComponent<InputField>()!.Value);
        Click("login/panel/enter");
        UntilOpen("roles");
        Step(60);
        Picture("roles");
        Assert.Equal("Wren", TextOf("roles/panel/roles/view/rows/row/name"));

        // Without servers, entering the valley must fail, and lead back to the login with an
        // explanation instead of leaving the player stuck.
        StopGameServers();
        Click("roles/panel/enter");
        UntilOpen("login");
        Picture("thrown out");
        Assert.NotEmpty(TextOf("login/panel/problem"));
    }

    /// <summary>He sees so, and nothing of it is lost before he has shortened it.</summary>
    private void WriteTooMuch()
    {
        Press(Key.Enter);
        // One character more than the 120 that fit. Enter must not send it: the count still says
        // "1 too many" afterwards. One Backspace leaves 120, so "0 left", and the next Enter sends
        // the message and hides the field.
        Write(new string('a', 121));
        Press(Key.Enter);
        Step(3);
        Assert.Equal("1 too many", TextOf("valley/say/count"));
        Picture("too much to say");
        Press(Key.Backspace);
        Assert.Equal("0 left", TextOf("valley/say/count"));
        Press(Key.Enter);
        Until(() => !Part("valley/say").SceneObject.ActiveSelf, "the message's way");
    }

    /// <summary>The keys for it do nothing else, and clicks go on finding what they mean.</summary>
    private void CoverScreen()
    {
        (int Width, int Height) before = (Screen.Width, Screen.Height);
        // Alt has to be down while Enter is pressed, and up again before any other key, or later
        // presses would count as combined with it.
        Input.Simulate.Press(Key.LeftAlt, down: true);
        Press(Key.Enter);
        Input.Simulate.Press(Key.LeftAlt, down: false);
        Until(() => Screen.Width > before.Width, "a larger window");
        Step();
        // Enter alone opens this field in the valley, as in WriteTooMuch. Together with Alt it
        // must only enlarge the window.
        Assert.False(Part("valley/say").SceneObject.ActiveSelf);
        // The cast prevents a division of integers, which would turn 1920 / 1080 into 1 instead of
        // 1.78.
        Assert.Equal((float)Screen.Width / Screen.Height, Camera.Main!.Aspect, 0.01f);
        Picture("valley on the whole screen");
        Click("valley/menu");
        UntilOpen("menu");
        Picture("menu on the whole screen");
        Click("menu/panel/choices/fullScreen");
        // Both sides must match the size from before. The menu stays open for the caller.
        Until(() => (Screen.Width, Screen.Height) == before, "the window as it was");
        Picture("menu");
    }

    [WindowFact]
    public void A_player_makes_two_heroes_by_keys_alone()
    {
        OpenLogin();
        Press(Key.Down);
        UntilOpen("servers");
        // The last one is closed.
        Press(Key.Down);
        Press(Key.Down);
        Press(Key.Enter);
        // The refusal leaves the list open, so Up and Enter can still choose the server above.
        Assert.Contains("Old Cairn", TextOf("servers/panel/problem"));
        Press(Key.Up);
        Press(Key.Enter);
        UntilGone("servers");
        Assert.Equal("Kite Hill", TextOf("login/panel/server/label"));
        // From the field over two buttons to the settings, and there over another one and the music.
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Tab);
        Picture("login by keys");
        Press(Key.Space);
        UntilOpen("settings");
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Tab);
        Press(Key.Left);
        Assert.Equal(70, Part("settings/panel/choices/effects").GetComponent<Slider>()!.Value);
        Picture("settings by keys");
        Press(Key.Escape);
        UntilGone("settings");
        // No click comes before this: once the settings are closed, the account's field must
        // receive the keys by itself.
        Write("anna");
        Press(Key.Enter);

        UntilOpen("create");
        // Down chooses another profession than the preset one. That is why Wren has 2 in the list
        // below, and Rowan, made without this key, has 1.
        Press(Key.Down);
        Write("Wren");
        Press(Key.Enter);
        LeaveValley();
        // Moves from Wren to the entry for a new hero, which Enter then opens.
        Press(Key.Down);
        Picture("new hero by keys");
        Press(Key.Enter);
        UntilOpen("create");
        // The name is taken, so the window stays open with a problem. The loop below deletes its
        // four letters before another name is typed.
        Write("Wren");
        Press(Key.Enter);
        Assert.NotEmpty(TextOf("create/panel/problem"));
        for (int i = 0; i < 4; i++)
            Press(Key.Backspace);
        Write("Rowan");
        Press(Key.Enter);
        LeaveValley();
        Assert.Equal([("Wren", 2), ("Rowan", 1)],
            GlobalContext.loginManager.playerList.Select(role => (role.name, role.prof)));

        // Moves from Rowan, the second in the list, up to Wren. The name checked at the end proves
        // that the choice reached the game.
        Press(Key.Up);
        Press(Key.Enter);
        UntilOpen("valley");
        Assert.Equal("Wren", GlobalContext.loginManager.playerInfo.name);
    }

    /// <summary>The last but one of the menu's buttons leads back.</summary>
    private void LeaveValley()
    {
        UntilOpen("valley");
        Press(Key.Escape);
        UntilOpen("menu");
        // With Shift held, Tab goes backwards, which reaches the last buttons without passing the
        // others. Shift is released before Space presses the button.
        Input.Simulate.Press(Key.LeftShift, down: true);
        Press(Key.Tab);
        Press(Key.Tab);
        Input.Simulate.Press(Key.LeftShift, down: false);
        Press(Key.Space);
        UntilOpen("roles");
    }

    /// <summary>Wherever one has clicked.</summary>
    [WindowFact]
    public void What_is_typed_always_reaches_the_field()
    {
        OpenLogin();
        Click("login/backdrop");
        // The field must end up with "an" from here and "na" from after the Tab, but without the
        // "x" typed while the settings are open.
        Write("an");
        Click("login/settings");
        UntilOpen("settings");
        Write("x");
        Click("settings/panel/close");
        UntilGone("settings");
        Press(Key.Tab);
        Write("na");
        Assert.Equal("anna", Part("login/panel/account").GetComponent<InputField>()!.Value);
        Press(Key.Enter);
        UntilOpen("create");
        Click("create/panel/archer");
        // The click on the archer must not take the keys away from the name's field.
        Write("Wren");
        Assert.Equal("Wren", Part("create/panel/name").GetComponent<InputField>()!.Value);
    }

    [WindowFact]
    public void A_message_of_the_client_is_seen_above_the_windows_and_takes_their_keys()
    {
        OpenLogin();
        Write("anna");
        bool isConfirmed = false;
        CommonHelper.ShowMsgPanel("There are new files. The game starts again to load them.", () => isConfirmed = true);
        Step();
        // The message swallows this "x", and Enter confirms it instead of logging in, so no
        // waiting window exists at the end. Only the "b" typed afterwards is added: "annab".
        Write("x");
        Picture("message");
        Press(Key.Enter);
        Assert.True(isConfirmed);
        Step();
        Write("b");
        Assert.Equal("annab", Part("login/panel/account").GetComponent<InputField>()!.Value);
        Assert.Null(SceneObject.Find(WINDOWS + "waiting"));
    }

    [WindowFact]
    public void A_server_that_doesnt_answer_is_told_where_the_player_looks_and_holds_him_no_longer_than_he_likes()
    {
        OpenLogin();
        Write("anna");
        // Here the server is there but says nothing, so the player gets a button to give up.
        // Having cancelled himself, he finds no problem reported at the login.
        FallSilent();
        Press(Key.Enter);
        Until(() => IsShown("waiting/cancel"), "the way back");
        Picture("waiting for long");
        Click("waiting/cancel");
        UntilScene(GlobalConstant.SCENE_LOADING);
        UntilOpen("login");
        Assert.Empty(TextOf("login/panel/problem"));

        // Now the servers are gone altogether. The wait must end without a click, and the login
        // must explain why.
        StopGameServers();
        Press(Key.Enter);
        Until(() => IsShown("waiting/panel"), "the wait circle");
        Picture("waiting");
        Press(Key.Tab);
        Until(() => TextOf("login/panel/problem") != "", "an explanation");
        UntilGone("waiting");
        Picture("no answer");
        Press(Key.Escape);
        UntilOpen("question");
        Picture("question");
        // Enter answers the question that Escape has opened, and this quits the game.
        Press(Key.Enter);
        Assert.True(App.IsQuitting);
    }
}
