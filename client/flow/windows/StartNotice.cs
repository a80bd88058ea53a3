using Engine;

namespace Kestrun.Game;

/// <summary>
/// Says why the game can't even begin. Its panel comes with the loading scene, and its words are in English, since
/// nothing else can be loaded then.
/// </summary>
internal static class StartNotice
{
    private const string PANEL = "PopupLayer/notice";

    /// <param name="again">What the player can try once he has seen to it; null when there is nothing but to leave.</param>
    /// <param name="againWord">Null for "Try again".</param>
    public static void Show(string text, Action? again = null, string? againWord = null)
    {
        LogHelper.Error(text);
        SceneObject? panel = CommonHelper.GetLoadingUICameraGO().OrNull()?.Transform.Find(PANEL).OrNull()?.SceneObject;
        if (panel == null)
            return;
        PersistentRoot.FindOrCreate("EventSystem", typeof(EventSystem));
        SceneObject shown = SceneObject.Copy(panel, panel.Transform.Parent);
        shown.SetActive(true);
        MessagePanel.Words words = MessagePanel.words;
        var question = shown.AddComponent<MessagePanel>();
        if (again is null)
            question.Ask(text, App.Quit, null, words.Quit, words.Cancel);
        else
            question.Ask(text, TryAgain, App.Quit, againWord ?? words.Retry, words.Quit);

        void TryAgain()
        {
            EngineObject.Destroy(shown);
            again();
        }
    }
}
