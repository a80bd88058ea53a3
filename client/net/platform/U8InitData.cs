namespace Kestrun;

/// <summary>The data with which the channel's SDK is started.</summary>
public struct U8InitData
{
    /// <summary>True while a store reviews this version.</summary>
    public bool isAudit;
    public string? reportUrl;
    public string? channelKey;
    public string? deviceId;
    public string? extras;
}
