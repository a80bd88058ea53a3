using Engine;

namespace Kestrun;

/// <summary>
/// A message of the client itself, with a button to confirm it and perhaps one to refuse. Enter and Escape press them.
/// While it is open, nobody below hears the keys.
/// </summary>
public sealed class MessagePanel : Behaviour
{
    /// <summary>What the buttons say. Until the player's language is known, English.</summary>
    public static Words words { get; set; } = new("OK", "Cancel", "Try again", "Quit");

    private Button mConfirm = null!;
    private Button mCancel = null!;

    /// <param name="cancelled">Null for a message that can only be confirmed.</param>
    public void Ask(string text, Action confirmed, Action? cancelled, string confirmWord, string cancelWord)
    {
        Transform.Find("msgText")!.GetComponent<Text>()!.Value = text;
        mConfirm = Prepare("btnPanel/sureBtn", confirmWord, confirmed);
        mCancel = Prepare("btnPanel/cancelBtn", cancelWord, cancelled);
    }

    protected override void OnFrame()
    {
        // Of several messages the last one lies on top.
        if (Transform.SiblingIndex < Transform.Parent!.ChildCount - 1)
            return;
        EventSystem.Current.OrNull()?.Select(SceneObject);
        if (Input.GetKeyDown(Key.Enter))
            mConfirm.OnPointerClick(new PointerEvent());
        else if (Input.GetKeyDown(Key.Escape))
            mCancel.OnPointerClick(new PointerEvent());
    }

    private Button Prepare(string path, string word, Action? clicked)
    {
        Button button = Transform.Find(path)!.GetComponent<Button>()!;
        button.Transform.Find("label")!.GetComponent<Text>()!.Value = word;
        button.SceneObject.SetActive(clicked is not null);
        button.Clicked += clicked;
        return button;
    }

    public sealed record Words(string Confirm, string Cancel, string Retry, string Quit);
}
