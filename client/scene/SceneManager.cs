namespace Kestrun.Game;

/// <summary>The scene hub.</summary>
public sealed class SceneManager : FrameSingleton<SceneManager>
{
    /// <summary>The server sends entities' attributes only when asked.</summary>
    public bool oldAsynMode { get; set; }

    /// <summary>Creates the managers of the game's scenes.</summary>
    public void DoLoad() { }

    /// <summary>The picture's width to the screen's. The world is drawn at the screen's own resolution so far.</summary>
    public float GetResolutionRatio() => 1;

    /// <summary>A record of the scripts. The scene has no use for any yet.</summary>
    public void RecvLuaData(int dataId, KxKeyValue keyValue) { }

    public void StartRecord() { }
    public void StopRecord(bool bCancel) { }
    public void PlayVoice(string shareId, bool playNow) { }
    public void StopVoice() { }
    public void ChangeVoiceMode(int mode) { }
}
