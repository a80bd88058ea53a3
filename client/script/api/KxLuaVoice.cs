namespace Kestrun;

/// <summary>
/// Voice messages. These functions do nothing on the desktop, because they need a service that exists only on phones.
/// </summary>
[Given]
public static class KxLuaVoice
{
    /// <summary>Starts recording a message.</summary>
    public static void StartRecord()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StartRecord();
    }

    /// <summary>Stops recording, and sends the message or deletes it.</summary>
    /// <param name="bCancel">True to delete the recording instead of sending it.</param>
    public static void StopRecord(bool bCancel)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopRecord(bCancel);
    }

    /// <summary>Plays a message, either immediately or after the messages that are already waiting.</summary>
    public static void PlayVoice(string shareId, bool playNow)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.PlayVoice(shareId, playNow);
    }

    /// <summary>Stops the message that is playing.</summary>
    public static void StopVoice()
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.StopVoice();
    }

    /// <summary>Sets how the player's messages are sent: 1 for the voice only, 2 for the voice with its text.</summary>
    public static void ChangeMode(int mode)
    {
        if (GlobalConstant.IS_NETWORK)
            GlobalContext.sceneManager.ChangeVoiceMode(mode);
    }
}
