/*
 * Plays the way from the login to the game in separate tests: by mouse, by keys, with typing while
 * the focus is elsewhere, under a message of the client, and with logins that get no answer. The
 * steps of a test share one running game, so their order matters. In the mouse test, the helpers
 * for the chat, the full screen and the narrow menu run one after the other: the second leaves the
 * menu open, which the third and the clicks after it need.
 */
using Engine;

namespace Kestrun.Journeys;

/// <summary>The windows from the login to the game, by mouse and by keys alone.</summary>
public sealed class LoginWindowsJourney : WindowJourney
{
    [WindowFact]
    public void By_mouse_a_player_logs_in_creates_a_hero_and_finds_it_after_the_next_login()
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
        // The choice must reach the engine while the settings are still open. The same value is
        // checked again after the return to the login.
        Assert.Equal(60, Time.TargetRate);
        SavePicture("settings");
        Click("settings/panel/close");
        WaitUntilClosed("settings");

        // The name of an account must not contain this character.
        Click("login/panel/account");
        TypeText("a!");
        Press(Key.Enter);
        Step();
        Assert.Contains("!", GetText("login/panel/problem"));
        SavePicture("login refused");
        // Removes only the refused character, so the "a" stays and the next letters complete it to
        // "anna".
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
        WriteTooLongMessage();
        UseFullScreen();
        CheckLabelsOfNarrowMenu();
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
        // The name wasn't typed again, so it must have been kept from the first login. That is why
        // one click on the button is enough here.
        Assert.Equal("anna", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        Click("login/panel/enter");
        WaitForWindow("roles");
        Step(60);
        SavePicture("roles");
        Assert.Equal("Wren", GetText("roles/panel/roles/view/rows/row/name"));

        // Without a server, the player gets back to the login, and reads why.
        StopGameServers();
        // The servers are stopped while the role list is still open, so the loss shows up on the
        // way into the game.
        Click("roles/panel/enter");
        WaitForWindow("login");
        SavePicture("login after a lost connection");
        Assert.NotEmpty(GetText("login/panel/problem"));
    }

    /// <summary>
    /// A message that is too long stays in the input field until the player has shortened it. Only such a message gives way to the number
    /// of its letters.
    /// </summary>
    private void WriteTooLongMessage()
    {
        const int MAX_LENGTH = 120;
        Press(Key.Enter);
        RectTransform text = FindPart("valley/say/text"), count = FindPart("valley/say/count");
        // As long as the message isn't too long, the text must have at least nine tenths of the
        // field's width, with no room set aside for the number.
        Assert.InRange(text.Rect.Width, 0.9f * FindPart("valley/say").Rect.Width, float.PositiveInfinity);

        // One letter above the limit, 121 in all, gives "1 too many". A single Backspace then
        // leaves 120, which is "0 left" and may be sent.
        TypeText(new string('a', MAX_LENGTH + 1));
        Press(Key.Enter);
        Step(3);
        Assert.Equal("1 too many", GetText("valley/say/count"));
        // The number's letters end at the right edge of its rectangle, so their start is that edge
        // less their width. With an edge at -10 and a width of 60 they start at -70, and the
        // message must end there or before.
        float countStart = count.OffsetMax.X - count.GetComponent<Text>()!.PreferredWidth;
        Assert.InRange(text.OffsetMax.X, float.NegativeInfinity, countStart);
        SavePicture("message too long");
        Press(Key.Backspace);
        Assert.Equal("0 left", GetText("valley/say/count"));
        Press(Key.Enter);
        // The field closes only when the message is accepted, so this shows that exactly 120
        // letters are allowed.
        Until(() => !FindPart("valley/say").SceneObject.ActiveSelf, "the message to be sent");
    }

    /// <summary>Turns on the full screen by keys, which must not open the chat, and turns it off by a click in the menu.</summary>
    private void UseFullScreen()
    {
        (int Width, int Height) sizeBefore = (Screen.Width, Screen.Height);
        // Alt stays down while Enter is pressed, and is released afterwards so that later keys
        // count as plain ones.
        Input.Simulate.Press(Key.LeftAlt, down: true);
        Press(Key.Enter);
        Input.Simulate.Press(Key.LeftAlt, down: false);
        Until(() => Screen.Width > sizeBefore.Width, "a larger window");
        Step();
        Assert.False(FindPart("valley/say").SceneObject.ActiveSelf);
        // The camera must have followed the new size of the window. The cast keeps the division
        // from dropping the fraction.
        Assert.Equal((float)Screen.Width / Screen.Height, Camera.Main!.Aspect, 0.01f);
        SavePicture("valley on full screen");
        Click("valley/menu");
        WaitForWindow("menu");
        SavePicture("menu on full screen");
        Click("menu/panel/choices/fullScreen");
        Until(() => (Screen.Width, Screen.Height) == sizeBefore, "the window's old size");
        SavePicture("menu");
    }

    /// <summary>In a narrow window the letters are larger, compared with the panel. They must not reach the controls beside them.</summary>
    private void CheckLabelsOfNarrowMenu()
    {
        (int width, int height) = (Screen.Width, Screen.Height);
        ResizeWindow(420, 800);
        SavePicture("narrow menu");
        foreach (string name in (string[])["choices/music", "choices/effects", "choices/quality", "choices/frames", "sight/players"])
        {
            RectTransform control = FindPart("menu/panel/" + name), label = FindPart($"menu/panel/{name}Label");
            Text text = label.GetComponent<Text>()!;
            // The preferred width is for the nominal font size, but the text may be drawn smaller
            // to fit. A width of 100 at size 20, drawn at size 15, counts as 75.
            float textWidth = text.PreferredWidth * text.Generator.FittedSize / text.FontSize;
            Assert.True(label.OffsetMin.X + textWidth <= control.OffsetMin.X, $"\"{text.Value}\" reaches its control.");
        }
        // Restores the size from before, since the caller goes on clicking in this menu.
        ResizeWindow(width, height);
    }

    [WindowFact]
    public void By_keys_a_player_logs_in_and_creates_two_heroes()
    {
        OpenLoginWindow();
        Press(Key.Down);
        WaitForWindow("servers");
        // The last server is closed, so the player chooses the one above it.
        Press(Key.Down);
        // Two presses lead to the closed server, which is refused with its name and leaves the
        // window open. One press of Up then reaches "Kite Hill".
        Press(Key.Down);
        Press(Key.Enter);
        Assert.Contains("Old Cairn", GetText("servers/panel/problem"));
        Press(Key.Up);
        Press(Key.Enter);
        WaitUntilClosed("servers");
        Assert.Equal("Kite Hill", GetText("login/panel/server/label"));
        // The third element after the input field opens the settings. There, the third one is the volume of the effects.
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
        // No click is needed before typing, although the keys have just moved the selection away
        // from the input field.
        TypeText("anna");
        Press(Key.Enter);

        WaitForWindow("create");
        // Moves the choice of profession on by one, so this hero becomes an archer. The second
        // hero is made without this key and stays a dancer, as the list below confirms.
        Press(Key.Down);
        TypeText("Wren");
        Press(Key.Enter);
        OpenRoleWindowByKeys();
        // Moves from the only hero to the entry for a new one, which Enter then opens.
        Press(Key.Down);
        SavePicture("new hero by keys");
        Press(Key.Enter);
        WaitForWindow("create");
        // This name is taken, so the player deletes it.
        TypeText("Wren");
        Press(Key.Enter);
        Assert.NotEmpty(GetText("create/panel/problem"));
        // One Backspace for each of the four letters of "Wren". The refused name stays in the
        // field until then.
        for (int i = 0; i < 4; i++)
            Press(Key.Backspace);
        TypeText("Rowan");
        Press(Key.Enter);
        OpenRoleWindowByKeys();
        const int DANCER = 1, ARCHER = 2;
        Assert.Equal([("Wren", ARCHER), ("Rowan", DANCER)],
            GlobalContext.loginManager.playerList.Select(role => (role.name, role.prof)));

        // The list opens with the newer hero selected, so one step up reaches "Wren".
        Press(Key.Up);
        Press(Key.Enter);
        WaitForWindow("valley");
        Assert.Equal("Wren", GlobalContext.loginManager.playerInfo.name);
    }

    /// <summary>Opens the menu, and presses its last button but one.</summary>
    private void OpenRoleWindowByKeys()
    {
        WaitForWindow("valley");
        Press(Key.Escape);
        WaitForWindow("menu");
        // With Shift, Tab goes backwards. Shift is held for both steps, from the start of the menu
        // round to its end, and is released before Space presses the button.
        Input.Simulate.Press(Key.LeftShift, down: true);
        Press(Key.Tab);
        Press(Key.Tab);
        Input.Simulate.Press(Key.LeftShift, down: false);
        Press(Key.Space);
        WaitForWindow("roles");
    }

    [WindowFact]
    public void Typed_text_reaches_the_input_field_wherever_the_player_has_clicked()
    {
        OpenLoginWindow();
        Click("login/backdrop");
        TypeText("an");
        // While another window is open, the letter is ignored.
        Click("login/settings");
        WaitForWindow("settings");
        TypeText("x");
        Click("settings/panel/close");
        WaitUntilClosed("settings");
        // This key selects the next element, which isn't an input field.
        Press(Key.Tab);
        // Together with the first two letters this must give exactly "anna", so an "x" that got
        // through from the settings would show up here.
        TypeText("na");
        Assert.Equal("anna", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        Press(Key.Enter);
        WaitForWindow("create");
        Click("create/panel/archer");
        TypeText("Wren");
        Assert.Equal("Wren", FindPart("create/panel/name").GetComponent<InputField>()!.Value);
    }

    [WindowFact]
    public void A_message_from_the_client_lies_above_the_windows_and_receives_the_keys()
    {
        OpenLoginWindow();
        TypeText("anna");
        bool isConfirmed = false;
        CommonHelper.ShowMsgPanel("There are new files. The game starts again to load them.", () => isConfirmed = true);
        // Lets a frame pass so that the message is open before the next letter is typed.
        Step();
        // The message receives this letter, and not the input field below it.
        TypeText("x");
        SavePicture("message");
        Press(Key.Enter);
        Assert.True(isConfirmed);
        Step();
        TypeText("b");
        // The "x" is missing because the message was open, and the "b" is there because the
        // message had closed and given the keys back.
        Assert.Equal("annab", FindPart("login/panel/account").GetComponent<InputField>()!.Value);
        // Enter confirmed the message only. Had it reached the login as well, the window for
        // waiting would be there.
        Assert.Null(SceneObject.Find(WINDOWS + "waiting"));
    }

    [WindowFact]
    public void The_player_can_cancel_a_login_without_an_answer_and_reads_why_a_login_has_failed()
    {
        OpenLoginWindow();
        TypeText("anna");
        // The login now stays open without a reply, which gives the player time to cancel it.
        StopAnsweringLogins();
        Press(Key.Enter);
        Until(() => IsShown("waiting/cancel"), "the button to cancel");
        SavePicture("waiting for a long time");
        Click("waiting/cancel");
        // The login window was already open before the cancel, so waiting for the scene in between
        // makes sure that the next line means the new one.
        WaitForScene(GlobalConstant.SCENE_LOADING);
        WaitForWindow("login");
        // Cancelling is the player's own choice and no failure, so no reason is shown.
        Assert.Empty(GetText("login/panel/problem"));

        StopGameServers();
        // The name is still in the field after the cancelled login, so Enter alone tries again,
        // this time with no server running.
        Press(Key.Enter);
        Until(() => IsShown("waiting/panel"), "the sign that the game waits");
        SavePicture("waiting");
        Press(Key.Tab);
        Until(() => GetText("login/panel/problem") != "", "an explanation");
        WaitUntilClosed("waiting");
        SavePicture("no answer");
        // With nothing else open, Escape asks whether to quit, and Enter agrees.
        Press(Key.Escape);
        WaitForWindow("question");
        SavePicture("question");
        Press(Key.Enter);
        Assert.True(App.IsQuitting);
    }
}
