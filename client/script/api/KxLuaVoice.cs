namespace Kestrun;

/// <summary>Voice messages, for scripts. Without a network there are none.</summary>
public static class KxLuaVoice
{
    public static void StartRecord()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StartRecord();
    }

    /// <param name="bCancel">Throw the recording away instead of sending it.</param>
    public static void StopRecord(bool bCancel)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopRecord(bCancel);
    }

    public static void PlayVoice(string shareId, bool playNow)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.PlayVoice(shareId, playNow);
    }

    public static void StopVoice()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopVoice();
    }

    public static void ChangeMode(int mode)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.ChangeVoiceMode(mode);
    }
}
