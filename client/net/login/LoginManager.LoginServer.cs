using System.Globalization;
using System.Text;
using Engine;

namespace Kestrun.Game;

/// <content>The login server: both sides agree on a secret, and the account's token comes back as a session.</content>
public partial class LoginManager
{
    private const string ACCEPTED = "200";
    private const string PUBLISHED = "publish";
    private const string NOTHING = "Null";

    private static readonly byte[] DEFAULT_KEY = new byte[8];

    private Step mStep;
    private byte[] mChallenge = [];
    private byte[] mClientKey = [];

    /// <summary>What the client waits for.</summary>
    private enum Step { Challenge = 0, ServerKey = 1, Verdict = 2 }

    /// <summary>Empty before the login server has sent its key.</summary>
    public byte[] secret { get; private set; } = [];

    /// <summary>What requests are masked with: the secret, or zeros.</summary>
    public byte[] cryptKey { get; private set; } = DEFAULT_KEY;

    [Given] public int cryptLen => cryptKey.Length;

    /// <summary>Of the session: 0 without one; below, why the login server refused.</summary>
    public int subid { get; set; }

    /// <param name="flag">Forget the session and its secret too.</param>
    public void ResetParam(bool flag)
    {
        mStep = Step.Challenge;
        mChallenge = [];
        mClientKey = [];
        if (!flag)
            return;
        secret = [];
        cryptKey = DEFAULT_KEY;
        subid = 0;
    }

    /// <summary>Takes each line of the login server.</summary>
    public void OnRecvLogin(byte[] buffData)
    {
        string line = Encoding.ASCII.GetString(buffData);
        if (!CheckError(line, out _))
        {
            ConnectHelper.ShowNetworkError();
            return;
        }

        try
        {
            Answer(line[..^1]);
        }
        catch
        {
            // The handshake can't go on. Whoever waits for its end looks for a closed connection.
            GlobalContext.networkManager.Disconnect();
            throw;
        }
    }

    /// <summary>A line with a space begins with a code.</summary>
    public bool CheckError(string data, out string code)
    {
        code = ACCEPTED;
        if (!data.Contains(' '))
            return true;
        code = data[..Math.Min(ACCEPTED.Length, data.Length)];
        if (code == ACCEPTED)
            return true;
        LogHelper.Warning("login failure: " + data);
        return false;
    }

    public void SendData(string str) => GlobalContext.networkManager.Send(Encoding.ASCII.GetBytes(str + "\n"), 0);

    private void Answer(string line)
    {
        switch (mStep)
        {
            case Step.Challenge:
                AnswerChallenge(line);
                break;
            case Step.ServerKey:
                SendToken(line);
                break;
            default:
                TakeVerdict(line);
                break;
        }
    }

    private void AnswerChallenge(string line)
    {
        mIsRolesFetched = false;
        subid = 0;
        mChallenge = HandshakeCrypt.base64decode(line);
        mClientKey = HandshakeCrypt.randomkey();
        SendData(HandshakeCrypt.base64encode(HandshakeCrypt.dhexchange(mClientKey)));
        mStep = Step.ServerKey;
    }

    private void SendToken(string line)
    {
        byte[] agreed = HandshakeCrypt.dhsecret(HandshakeCrypt.base64decode(line), mClientKey);
        if (agreed.Length == 0)
            throw new InvalidDataException("the login server's key is no key");
        secret = agreed;
        cryptKey = agreed;
        SendData(HandshakeCrypt.base64encode(HandshakeCrypt.hmac64(mChallenge, agreed)));
        SendData(HandshakeCrypt.base64encode(HandshakeCrypt.desencode(agreed, MakeToken())));
        mStep = Step.Verdict;
    }

    private static string MakeToken()
    {
        U8LoginResult login = GlobalContext.platformManager.GetLoginResult();
        string extra = MakeExtra(login);
        // This may correct the user that the token names.
        GlobalContext.platformManager.CheckUserId();
        ConnectParams chosen = ConnectHelper.connectParams;
        return $"{ToBase64(chosen.user)}@{ToBase64(chosen.GetDoor())}:{ToBase64(login.timestamp)}" +
            $"#{ToBase64(login.serverSign)}&{ToBase64(login.channelId.ToString(CultureInfo.InvariantCulture))}" +
            $"${ToBase64(login.channelKey)};{ToBase64(extra)}";
    }

    private static string MakeExtra(in U8LoginResult login)
    {
        string openId = login.openId is { Length: > 0 } known ? known : PUBLISHED;
        VersionMgr versions = GlobalContext.verMgr;
        string extra = $"{login.platformId}#{openId}#{login.deviceId}" +
            $"#{versions.GetUseResVersion()}_{versions.GetCodeVersion()}#";
        if (!GlobalContext.appMgr.simulatorLogin)
            return extra + login.subChannelKey;
        string subKey = login.subChannelKey is { Length: > 0 } key ? key : NOTHING;
        return $"{extra}{subKey}#{GlobalContext.platformManager.GetSimulatorCode()}";
    }

    private void TakeVerdict(string line)
    {
        // The server has said all that it will say. Whoever hears of the session may open the next connection at once.
        GlobalContext.networkManager.Disconnect();
        if (line.StartsWith(ACCEPTED, StringComparison.Ordinal))
            TakeSession(line[ACCEPTED.Length..].TrimStart());
        else
            ResetParam(true);
    }

    private void TakeSession(string text)
    {
        string number = Encoding.ASCII.GetString(HandshakeCrypt.base64decode(text));
        subid = int.TryParse(number, CultureInfo.InvariantCulture, out int id) ? id : 0;
        if (subid > 0)
        {
            LogHelper.Info("connect login success");
            GlobalContext.eventDispatcher.Execute(KxEventType.OnLoginServerSuccess, subid);
            return;
        }

        LogHelper.Warning($"connect login failure: {subid}");
        if (subid == LoginCode.VERSION_CODE_INVALID)
            GlobalContext.appMgr.OpenAppUpdatedUrl();
        else if (subid == LoginCode.VERSION_RES_INVALID)
        {
            string question = GlobalContext.langManager.GetText(MessageCode.UPDATE_NEW_RESOURCES_CONFIRM);
            CommonHelper.ShowMsgPanel(question, GlobalContext.appMgr.Restart);
        }

        ResetParam(false);
    }

    private static string ToBase64(string? text) => Convert.ToBase64String(Encoding.ASCII.GetBytes(text ?? ""));
}
