using System.Globalization;
using System.Text;
using Engine;

namespace Kestrun.Game;

/// <content>
/// The first part of the login: the client and the login server agree on a secret, and the server returns a session ID
/// for the account's token.
/// </content>
public partial class LoginManager
{
    private const string SUCCESS_CODE = "200";
    private const string DEFAULT_OPEN_ID = "publish";
    private const string NO_SUB_CHANNEL = "Null";

    private static readonly byte[] DEFAULT_KEY = new byte[8];

    private Step mStep;
    private byte[] mChallenge = [];
    private byte[] mClientKey = [];

    /// <summary>The line that the client expects next from the login server.</summary>
    private enum Step { Challenge = 0, ServerKey = 1, Result = 2 }

    /// <summary>The secret that both sides have agreed on; empty before the login server has sent its key.</summary>
    public byte[] secret { get; private set; } = [];

    /// <summary>The key that masks requests: the secret, or zeros before there is one.</summary>
    public byte[] cryptKey { get; private set; } = DEFAULT_KEY;

    [Given] public int cryptLen => cryptKey.Length;

    /// <summary>
    /// The ID of the session. 0 if there is none; negative if the login server has refused, see
    /// <see cref="LoginCode"/>.
    /// </summary>
    public int subid { get; set; }

    /// <summary>Resets the handshake.</summary>
    /// <param name="isSessionDeleted">True to delete the session and its secret, too.</param>
    public void ResetParam(bool isSessionDeleted)
    {
        mStep = Step.Challenge;
        mChallenge = [];
        mClientKey = [];
        if (!isSessionDeleted)
            return;
        secret = [];
        cryptKey = DEFAULT_KEY;
        subid = 0;
    }

    /// <summary>Handles the lines of the login server.</summary>
    public void OnRecvLogin(byte[] buffData)
    {
        string line = Encoding.ASCII.GetString(buffData);
        bool isSuccess = CheckError(line, out _);
        if (!isSuccess)
        {
            ConnectHelper.ShowNetworkError();
            return;
        }

        try
        {
            string lineWithoutEnd = line[..^1];
            HandleLine(lineWithoutEnd);
        }
        catch
        {
            // Close the connection, because the handshake can't continue. The code that waits for the login then
            // notices the failure.
            GlobalContext.networkManager.Disconnect();
            throw;
        }
    }

    /// <summary>Returns false if a line of the login server reports an error.</summary>
    public bool CheckError(string data, out string code)
    {
        code = SUCCESS_CODE;
        // Only a line with a space begins with a result code. All other lines are a success.
        if (!data.Contains(' '))
            return true;
        code = data[..Math.Min(SUCCESS_CODE.Length, data.Length)];
        if (code == SUCCESS_CODE)
            return true;
        LogHelper.Warning("login failure: " + data);
        return false;
    }

    public void SendData(string str)
    {
        byte[] line = Encoding.ASCII.GetBytes(str + "\n");
        GlobalContext.networkManager.Send(line, line.Length);
    }

    private void HandleLine(string line)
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
                HandleResult(line);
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
            throw new InvalidDataException("the login server has sent an invalid key");
        secret = agreed;
        cryptKey = agreed;
        SendData(HandshakeCrypt.base64encode(HandshakeCrypt.hmac64(mChallenge, agreed)));
        SendData(HandshakeCrypt.base64encode(HandshakeCrypt.desencode(agreed, CreateToken())));
        mStep = Step.Result;
    }

    private static string CreateToken()
    {
        U8LoginResult login = GlobalContext.platformManager.GetLoginResult();
        string extra = DescribeAccountAndVersions(login);
        // This call may correct the user name that the token contains.
        GlobalContext.platformManager.CheckUserId();
        ConnectParams chosen = ConnectHelper.connectParams;
        return $"{ToBase64(chosen.user)}@{ToBase64(chosen.GetDoor())}:{ToBase64(login.timestamp)}" +
            $"#{ToBase64(login.serverSign)}&{ToBase64(login.channelId.ToString(CultureInfo.InvariantCulture))}" +
            $"${ToBase64(login.channelKey)};{ToBase64(extra)}";
    }

    private static string DescribeAccountAndVersions(in U8LoginResult login)
    {
        string openId = string.IsNullOrEmpty(login.openId) ? DEFAULT_OPEN_ID : login.openId;
        VersionMgr versions = GlobalContext.verMgr;
        string extra = $"{login.platformId}#{openId}#{login.deviceId}" +
            $"#{versions.GetUseResVersion()}_{versions.GetCodeVersion()}#";
        if (!GlobalContext.appMgr.simulatorLogin)
            return extra + login.subChannelKey;

        string subKey = string.IsNullOrEmpty(login.subChannelKey) ? NO_SUB_CHANNEL : login.subChannelKey;
        return $"{extra}{subKey}#{GlobalContext.platformManager.GetSimulatorCode()}";
    }

    private void HandleResult(string line)
    {
        // The server sends nothing more. Close the connection first, because event listeners may open the next one at once.
        GlobalContext.networkManager.Disconnect();
        if (line.StartsWith(SUCCESS_CODE, StringComparison.Ordinal))
            FinishHandshake(line[SUCCESS_CODE.Length..].TrimStart());
        else
            ResetParam(isSessionDeleted: true);
    }

    /// <summary>Stores the session ID, or reacts to the login server's refusal.</summary>
    /// <param name="encodedId">The session ID as base64 text. A negative number is the reason for a refusal.</param>
    private void FinishHandshake(string encodedId)
    {
        string number = Encoding.ASCII.GetString(HandshakeCrypt.base64decode(encodedId));
        bool isNumber = int.TryParse(number, CultureInfo.InvariantCulture, out int id);
        subid = isNumber ? id : 0;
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

        // Keep the refusal code in subid, because the login window shows it.
        ResetParam(isSessionDeleted: false);
    }

    private static string ToBase64(string? text) => Convert.ToBase64String(Encoding.ASCII.GetBytes(text ?? ""));
}
