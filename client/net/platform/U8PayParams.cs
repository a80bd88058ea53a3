namespace Kestrun;

/// <summary>A purchase. The channel expects all values as texts.</summary>
public struct U8PayParams
{
    public string? userId;
    public string? serverId;
    public string? playerId;
    public string? playerName;
    public string? playerLevel;
    public string? productId;
    public string? productName;
    public string? productDesc;
    public string? postAmount;
    public string? timestamp;
    public string? custom;
    public string? exchange;
    public string? serverName;

    public override readonly string ToString() =>
        $"{userId},{serverId},{playerId},{playerName},{playerLevel},{postAmount},{productId},{timestamp}";
}
