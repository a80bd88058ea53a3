using System.Collections;
using Engine;

namespace Kestrun.Game;

/// <summary>
/// Asks the player before a large download. The message also says whether the device is connected by Wi-Fi, by a mobile
/// network or not at all.
/// </summary>
public sealed class AskForDownload
{
    private string mTips = "";

    /// <summary>A routine that shows the question and ends when the player has agreed.</summary>
    /// <param name="btnText">The text of the button; null to keep its usual text.</param>
    public IEnumerator Show(string tips, string? btnText)
    {
        mTips = tips;
        bool isConfirmed = false;
        SceneObject? panel = null;
        try
        {
            // A change of scene destroys the panel. In that case, ask again.
            while (!isConfirmed)
            {
                panel = CommonHelper.ShowMsgPanel(GetMessage(App.Reachability), () => isConfirmed = true);
                if (panel == null)
                {
                    LogHelper.Error($"The player couldn't be asked: {tips}");
                    yield break;
                }
                yield return UpdateMessageWhileOpen(panel, btnText);
            }
        }
        finally
        {
            EngineObject.Destroy(panel);
        }
    }

    /// <summary>
    /// A routine that changes the message when the device connects to another network, and hides the button while the
    /// device has no connection. The routine ends when the panel is closed.
    /// </summary>
    private IEnumerator UpdateMessageWhileOpen(SceneObject panel, string? btnText)
    {
        Text? message = panel.Transform.Find("msgText").OrNull()?.GetComponent<Text>();
        SceneObject? button = panel.Transform.Find("btnPanel/sureBtn").OrNull()?.SceneObject;
        Text? label = button == null ? null : FindFirstText(button);
        if (label != null && btnText is not null)
            label.Value = btnText;

        Reachability network = App.Reachability;
        while (panel != null)
        {
            yield return null;
            if (panel == null || App.Reachability == network)
                continue;
            network = App.Reachability;
            if (button != null)
                button.SetActive(network != Reachability.None);
            if (message != null)
                message.Value = GetMessage(network);
        }
    }

    public string GetNetworkTips(Reachability network)
    {
        int message = network switch
        {
            Reachability.Local => MessageCode.COMMON_UPDATE_WIFI_PROMPT,
            Reachability.Mobile => MessageCode.COMMON_UPDATE_NO_WIFI_PROMPT,
            _ => MessageCode.COMMON_UPDATE_NONETWORK_PROMPT,
        };
        return GlobalContext.langManager.GetText(message);
    }

    private string GetMessage(Reachability network) => $"{mTips}\n{GetNetworkTips(network)}";

    private static Text? FindFirstText(SceneObject root)
    {
        var texts = new List<Text>();
        root.GetInChildren(texts, inactive: true);
        return texts.FirstOrDefault();
    }
}
