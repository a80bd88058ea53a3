using System.Text;

namespace Kestrun.Game;

/// <content>
/// Sends the first line to the logic server. The line names the session, and proves that the client knows the session's
/// secret.
/// </content>
public partial class ProtoManager
{
    public void SendHandshake(string user, string server)
    {
        if (!GlobalConstant.IS_NETWORK)
            return;
        LoginManager login = GlobalContext.loginManager;
        if (login.secret.Length == 0)
        {
            LogHelper.Error("secret key is error");
            return;
        }

        RemoveOpenRequests();
        string session = $"{ToBase64(user)}@{ToBase64(server)}#{ToBase64($"{login.subid}")}";
        mAtomIndex++;
        string claim = $"{session}:{mAtomIndex}";
        byte[] proof = HandshakeCrypt.hmac64(HandshakeCrypt.hashkey(claim), login.secret);
        byte[] line = Encoding.ASCII.GetBytes($"{claim}:{HandshakeCrypt.base64encode(proof)}");
        GlobalContext.networkManager.Send(line, line.Length);
    }

    private static string ToBase64(string text) => Convert.ToBase64String(Encoding.ASCII.GetBytes(text));
}
