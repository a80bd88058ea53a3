using Engine;

namespace Kestrun;

/// <summary>
/// A message of the client itself, with a button to confirm it and an optional one to cancel. The keys Enter and Escape
/// press these buttons. While the message is open, nothing below it gets key presses.
/// </summary>
public sealed class MessagePanel : Behaviour
{
    /// <summary>The default texts of the buttons. They are in English until the player's language is loaded.</summary>
    public static ButtonTexts defaultTexts { get; set; } = new("OK", "Cancel", "Try again", "Quit");

    private Button mConfirm = null!;
    private Button mCancel = null!;

    /// <param name="cancelled">
    /// Called when the player presses the second button. If it is null, there is no second button.
    /// </param>
    public void Show(string text, Action confirmed, Action? cancelled, string confirmWord, string cancelWord)
    {
        Transform.Find("msgText")!.GetComponent<Text>()!.Value = text;
        mConfirm = SetUpButton("btnPanel/sureBtn", confirmWord, confirmed);
        mCancel = SetUpButton("btnPanel/cancelBtn", cancelWord, cancelled);
    }

    protected override void OnFrame()
    {
        // If several messages are open, only the last one is on top and reacts to keys.
        if (Transform.SiblingIndex < Transform.Parent!.ChildCount - 1)
            return;
        // Select the message, so that no other element receives the keys.
        EventSystem.Current.OrNull()?.Select(SceneObject);
        if (Input.GetKeyDown(Key.Enter))
            mConfirm.OnPointerClick(new PointerEvent());
        else if (Input.GetKeyDown(Key.Escape))
            mCancel.OnPointerClick(new PointerEvent());
    }

    private Button SetUpButton(string path, string buttonText, Action? clicked)
    {
        Button button = Transform.Find(path)!.GetComponent<Button>()!;
        button.Transform.Find("label")!.GetComponent<Text>()!.Value = buttonText;
        button.SceneObject.SetActive(clicked is not null);
        button.Clicked += clicked;
        return button;
    }

    public sealed record ButtonTexts(string Confirm, string Cancel, string Retry, string Quit);
}
