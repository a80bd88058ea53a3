using System.Globalization;
using System.Net.Sockets;
using System.Security.Cryptography;
using System.Text;

namespace Kestrun.Server;

/// <summary>
/// Checks the logins of clients. It agrees on a secret with each client, reads the client's token, and answers with a
/// new session or the reason for a refusal. All messages are lines of text.
/// </summary>
public sealed class LoginServer : IDisposable
{
    private const string BAD_REQUEST = "400 Bad Request";
    private const string UNAUTHORIZED = "401 Unauthorized";

    private static readonly TimeSpan mTimeout = TimeSpan.FromSeconds(30);

    private readonly Sessions mSessions;
    private readonly string mSign;
    private readonly TcpService mService;

    /// <param name="sign">The signature that clients must send.</param>
    /// <param name="port">0 for any free port.</param>
    public LoginServer(Sessions sessions, string sign, int port = 0)
    {
        mSessions = sessions;
        mSign = sign;
        mService = new TcpService(port, HandleClient);
    }

    public int Port => mService.Port;

    /// <summary>
    /// Decides about a login: returns 0 to accept it, or the reason to refuse it, which is one of <see cref="LoginCode"/>.
    /// </summary>
    public Func<LoginToken, int> CheckLogin { get; set; } = _ => 0;

    /// <summary>Receives the reason when a client is disconnected because of an error.</summary>
    public Action<string> Report { set => mService.Report = value; }

    public void Dispose() => mService.Dispose();

    private async Task HandleClient(NetworkStream stream, CancellationToken end)
    {
        using var timeout = CancellationTokenSource.CreateLinkedTokenSource(end);
        timeout.CancelAfter(mTimeout);
        var lines = new LineChannel(stream, timeout.Token);
        try
        {
            string answer = await HandleLogin(lines);
            await lines.WriteLine(answer);
        }
        catch (FormatException)
        {
            await lines.WriteLine(BAD_REQUEST);
        }
    }

    /// <summary>Handles a login up to the last line, which tells the client the result.</summary>
    /// <returns>The last line.</returns>
    private async Task<string> HandleLogin(LineChannel lines)
    {
        byte[] challenge = HandshakeCrypt.randomkey();
        await lines.WriteLine(Convert.ToBase64String(challenge));
        byte[] clientKey = Convert.FromBase64String(await lines.ReadLine());
        byte[] serverKey = HandshakeCrypt.randomkey();
        await lines.WriteLine(Convert.ToBase64String(HandshakeCrypt.dhexchange(serverKey)));

        byte[] secret = HandshakeCrypt.dhsecret(clientKey, serverKey);
        byte[] proof = Convert.FromBase64String(await lines.ReadLine());
        if (secret.Length == 0 ||
            !CryptographicOperations.FixedTimeEquals(proof, HandshakeCrypt.hmac64(challenge, secret)))
            return BAD_REQUEST;

        byte[] encryptedToken = Convert.FromBase64String(await lines.ReadLine());
        LoginToken? token = LoginToken.Decrypt(secret, encryptedToken);
        if (token is null)
            return BAD_REQUEST;
        if (token.User.Length == 0 || token.Sign != mSign)
            return UNAUTHORIZED;

        // The client receives one number: the ID of its session, or the reason for the refusal.
        int answer = CheckLogin(token);
        if (answer == 0)
            answer = mSessions.Open(token.User, token.ServerName, secret).Id;
        string text = answer.ToString(CultureInfo.InvariantCulture);
        return "200 " + Convert.ToBase64String(Encoding.ASCII.GetBytes(text));
    }
}
