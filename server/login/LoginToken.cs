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
    /// <summary>The byte after the text of a token. Zeros follow it until the last block is full.</summary>
    private const byte END_MARK = 0x80;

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

        int end = Array.LastIndexOf(encrypted, END_MARK);
        if (end < 0)
            return null;
        Match match = TokenPattern().Match(Encoding.ASCII.GetString(encrypted, 0, end));
        if (!match.Success)
            return null;
        // The first group is the whole text. The others are in the order of the record's parameters.
        string[] parts = [.. match.Groups.Values.Skip(1).Select(group => FromBase64(group.Value))];
        return new LoginToken(parts[0], parts[1], parts[2], parts[3], parts[4], parts[5], parts[6]);
    }

    private static string FromBase64(string text) => Encoding.ASCII.GetString(Convert.FromBase64String(text));

    [GeneratedRegex(@"^([\w+/=]*)@([\w+/=]*):([\w+/=]*)#([\w+/=]*)&([\w+/=]*)\$([\w+/=]*);([\w+/=]*)$")]
    private static partial Regex TokenPattern();
}
