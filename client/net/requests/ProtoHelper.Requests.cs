using System.Numerics;
using Kestrun.Game;

namespace Kestrun;

/// <content>Sends the requests of the client itself.</content>
public static partial class ProtoHelper
{
    public static void GetRoles(int serverId)
    {
        SpObject args = GetObj();
        args.Insert("serverId", serverId);
        SendProto("getRoles", args);
    }

    public static void CreatePlayer(string nickName, int prof, int serverId)
    {
        SpObject args = GetObj();
        args.Insert("name", nickName);
        args.Insert("prof", prof);
        args.Insert("serverId", serverId);
        SendProto("createPlayer", args);
    }

    public static void LoginPlayer(long playerId)
    {
        SpObject args = GetObj();
        args.Insert("playerId", playerId);
        SendProto("loginPlayer", args);
    }

    public static void SendTryScene(int sceneId, int type, Vector3 scenePos, long dungeonId)
    {
        SpObject args = GetObj();
        args.Insert("sceneId", sceneId);
        args.Insert("type", type);
        InsertMapPosition(args, scenePos);
        args.Insert("dungeonId", dungeonId);
        SendProto("tryScene", args);
    }

    public static void GetPlayerInfo() => SendProto("getPlayerInfo", args: null);
    public static void EnterCompelte() => SendProto("enterComplete", args: null);
    public static void Logout() => SendProto("logout", args: null);

    /// <summary>Sends the hero's movement.</summary>
    /// <param name="skilling">1 while the hero uses a skill; otherwise 0.</param>
    /// <param name="forward">The direction in which a standing hero looks.</param>
    /// <param name="isOnFoot">True if the hero rests without a mount, even if the server still has the hero on one.</param>
    public static void SendMoveData(
        Vector3 pos, Vector3 tpos, float speed, int skilling, Vector3? forward = null, bool isOnFoot = false)
    {
        SpObject args = GetObj();
        args.Insert("curpos", Vector3ToSpObj(pos));
        args.Insert("tarpos", Vector3ToSpObj(tpos));
        args.Insert("speed", ToSpObjFloat(speed));
        args.Insert("skilling", skilling);
        if (forward is { } direction)
            args.Insert("forward", Vector3ToSpObj(direction));
        if (isOnFoot)
            args.Insert("isOnFoot", true);
        SendProto("move", args);
    }

    public static void SendMotionMoveData(Vector3 endPos)
    {
        SpObject args = GetObj();
        args.Insert("pos", Vector3ToSpObj(endPos));
        SendProto("motionMove", args);
    }

    public static void SendJumpData(int jumpID)
    {
        SpObject args = GetObj();
        args.Insert("jumpId", jumpID);
        SendProto("jump", args);
    }

    public static void SendTransmitData(int type, Vector3 scenePos)
    {
        SpObject args = GetObj();
        args.Insert("type", type);
        InsertMapPosition(args, scenePos);
        SendProto("transmit", args);
    }

    /// <summary>Requests a change of <see cref="SceneManager.oldAsynMode"/>. The server can refuse it.</summary>
    public static void ChangeFightAsynMode(bool mode)
    {
        SpObject args = GetObj();
        args.Insert("mode", mode);
        SendProto("setVeteranMode", args);
    }

    /// <summary>
    /// Requests an entity's attributes. Does nothing if the server sends them without a request, which depends on <see
    /// cref="SceneManager.oldAsynMode"/>.
    /// </summary>
    public static void QueryPlayerData(long id)
    {
        SceneManager scenes = GlobalContext.sceneManager;
        if (scenes != null && !scenes.oldAsynMode)
            return;
        SpObject ids = GetObj();
        ids.Append(id);
        QueryAttributes(ids);
    }

    public static void SendTestProto(int index, long timestamp, string guid)
    {
        SpObject args = GetObj();
        args.Insert("index", index);
        args.Insert("timestamp", timestamp);
        args.Insert("guid", guid);
        SendProto("testReq", args);
    }

    private static void QueryAttributes(SpObject ids)
    {
        SpObject args = GetObj();
        args.Insert("eids", ids);
        SendProto("queryEntityAttr", args);
    }

    private static void InsertMapPosition(SpObject args, Vector3 position)
    {
        args.Insert("mapx", ToSpObjFloat(position.X));
        args.Insert("mapy", ToSpObjFloat(position.Y));
        args.Insert("mapz", ToSpObjFloat(position.Z));
    }
}
