using System.Globalization;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;

namespace Kestrun.Server;

/// <summary>
/// Agrees on a secret with each client, reads its token, and opens a session for it or tells why not. All in lines.
/// </summary>
public sealed class LoginServer : IDisposable
{
    private const string BAD_REQUEST = "400 Bad Request";
    private const string UNAUTHORIZED = "401 Unauthorized";

    private static readonly TimeSpan mPatience = TimeSpan.FromSeconds(30);

    private readonly Sessions mSessions;
    private readonly string mSign;
    private readonly TcpService mService;

    /// <param name="sign">What clients of a channel without accounts must know.</param>
    /// <param name="port">0 for one that the system chooses.</param>
    public LoginServer(Sessions sessions, string sign, int port = 0)
    {
        mSessions = sessions;
        mSign = sign;
        mService = new TcpService(port, Serve);
    }

    public int Port => mService.Port;

    /// <summary>Why a login is refused, as one of <see cref="LoginCode"/>; 0 to grant it.</summary>
    public Func<LoginToken, int> Refuse { get; set; } = _ => 0;

    /// <summary>Hears who is sent away.</summary>
    public Action<string> Report { set => mService.Report = value; }

    public void Dispose() => mService.Dispose();

    private async Task Serve(NetworkStream stream, CancellationToken end)
    {
        using var patience = CancellationTokenSource.CreateLinkedTokenSource(end);
        patience.CancelAfter(mPatience);
        var lines = new LineChannel(stream, patience.Token);
        try
        {
            await lines.Write(await Judge(lines));
        }
        catch (FormatException)
        {
            await lines.Write(BAD_REQUEST);
        }
    }

    private async Task<string> Judge(LineChannel lines)
    {
        byte[] challenge = HandshakeCrypt.randomkey();
        await lines.Write(Convert.ToBase64String(challenge));
        byte[] clientKey = Convert.FromBase64String(await lines.Read());
        byte[] serverKey = HandshakeCrypt.randomkey();
        await lines.Write(Convert.ToBase64String(HandshakeCrypt.dhexchange(serverKey)));

        byte[] secret = HandshakeCrypt.dhsecret(clientKey, serverKey);
        byte[] proof = Convert.FromBase64String(await lines.Read());
        if (secret.Length == 0 ||
            !CryptographicOperations.FixedTimeEquals(proof, HandshakeCrypt.hmac64(challenge, secret)))
            return BAD_REQUEST;
        if (LoginToken.Open(secret, Convert.FromBase64String(await lines.Read())) is not { } token)
            return BAD_REQUEST;
        if (token.User.Length == 0 || token.Sign != mSign)
            return UNAUTHORIZED;

        int answer = Refuse(token);
        if (answer == 0)
            answer = mSessions.Open(token.User, token.Door, secret).Id;
        string text = answer.ToString(CultureInfo.InvariantCulture);
        return "200 " + Convert.ToBase64String(Encoding.ASCII.GetBytes(text));
    }
}
