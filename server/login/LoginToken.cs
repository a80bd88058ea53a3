using System.Text;
using System.Text.RegularExpressions;

namespace Kestrun.Server;

/// <summary>
/// The content of a client's login token. It names the account, the server that the player has chosen, and the channel
/// on which the game was published, and contains the channel's proof of the login.
/// </summary>
/// <param name="ServerName">The name of the chosen server, such as "server7".</param>
public sealed partial record LoginToken(
    string User, string ServerName, string Timestamp, string Sign, string ChannelId, string ChannelKey, string Extra)
{
    /// <summary>
    /// Decrypts a token with the secret that the client and the server share. Returns null if the token is invalid.
    /// </summary>
    public static LoginToken? Decrypt(byte[] secret, byte[] encrypted)
    {
        if (encrypted.Length % DesCipher.BLOCK_SIZE != 0)
            return null;
        var cipher = new DesCipher(secret);
        for (int i = 0; i < encrypted.Length; i += DesCipher.BLOCK_SIZE)
            cipher.Decrypt(encrypted.AsSpan(i, DesCipher.BLOCK_SIZE));
        int end = Array.LastIndexOf(encrypted, (byte)0x80);
        if (end < 0 || TokenPattern().Match(Encoding.ASCII.GetString(encrypted, 0, end)) is not { Success: true } match)
            return null;
        string[] parts = [.. match.Groups.Values.Skip(1).Select(g => FromBase64(g.Value))];
        return new LoginToken(parts[0], parts[1], parts[2], parts[3], parts[4], parts[5], parts[6]);
    }

    private static string FromBase64(string text) => Encoding.ASCII.GetString(Convert.FromBase64String(text));

    [GeneratedRegex(@"^([\w+/=]*)@([\w+/=]*):([\w+/=]*)#([\w+/=]*)&([\w+/=]*)\$([\w+/=]*);([\w+/=]*)$")]
    private static partial Regex TokenPattern();
}
