namespace Kestrun;

/// <summary>With what a channel's SDK starts.</summary>
public struct U8InitData
{
    /// <summary>A store is reviewing this version.</summary>
    public bool isAudit;
    public string? reportUrl;
    public string? channelKey;
    public string? deviceId;
    public string? extras;
}
