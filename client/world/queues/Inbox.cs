using Kestrun.Game;
using static Kestrun.Data.AoiMgr;

namespace Kestrun.Data;

/// <summary>
/// What the server has told of somebody and he hasn't heard yet, the oldest word first. Of his figures he hears as soon as he stands
/// there. Deeds come one after another: he hears of the next once he has begun the last.
/// </summary>
internal sealed class Inbox(AoiMgr reader, SceneManager scene, long id)
{
    /// <summary>Turns that a word may let pass before nobody waits for its moment any longer.</summary>
    private const int PACK_TIME_OUT = 1000;
    /// <summary>A server that is in its senses tells nobody so much before he has come.</summary>
    private const int MOST_WORDS = 2000;

    private readonly Queue<AoiMsgStruct> mWords = [];
    /// <summary>A deed waits, and so does each that comes after it.</summary>
    private bool mIsDeedWaiting;

    public int Count => mWords.Count;

    /// <summary>Himself; null before he stands there, and once he has to leave.</summary>
    private ISceneEntity? Being =>
        scene.GetEntityData(id) is { isLeaving: false } ? scene.GetObjectById<ISceneEntity>(id) : null;

    /// <summary>A new word. He hears it at once, or else it waits.</summary>
    public void Add(in AoiMsgStruct word)
    {
        switch ((AOIType)word.type)
        {
            // What was said until now is about somebody who has gone, or won't come.
            case AOIType.EntityAdd or AOIType.EntityDel when Being is null:
                Clear();
                break;
            // He does nothing more. Who is announced already comes after him.
            case AOIType.EntityDel:
                while (mWords.TryPeek(out AoiMsgStruct next) && (AOIType)next.type != AOIType.EntityAdd)
                    ForgetOldest();
                break;
        }
        if (mWords.Count == MOST_WORDS)
            ForgetOldest();
        Tell(word);
    }

    /// <summary>A turn has passed: what waits is told anew.</summary>
    public void TellAgain()
    {
        mIsDeedWaiting = false;
        // What he hears of may end the session, and with it all that waits.
        for (int i = mWords.Count; i > 0 && mWords.TryDequeue(out AoiMsgStruct word); i--)
        {
            word.waitCount++;
            Tell(word);
        }
    }

    public void Clear()
    {
        while (mWords.Count > 0)
            ForgetOldest();
        mIsDeedWaiting = false;
    }

    private void ForgetOldest() => mWords.Dequeue().data!.DestroyObj();

    private void Tell(in AoiMsgStruct word)
    {
        bool isDeed = IsDeed((AOIType)word.type, word.data!);
        if (CanHear(word, isDeed))
            reader.ParseMsg(word.type, word.data!, id, scene.GetEntityData(id));
        else if (word.waitCount < PACK_TIME_OUT)
        {
            mWords.Enqueue(word);
            mIsDeedWaiting |= isDeed;
            return;
        }
        word.data!.DestroyObj();
    }

    private bool CanHear(in AoiMsgStruct word, bool isDeed) => (AOIType)word.type switch
    {
        AOIType.EntityDel => true,
        AOIType.EntityAdd => !scene.IsEntityExist(id),
        _ when isDeed && mIsDeedWaiting => false,
        _ when Being is { } being => !isDeed || !being.IsAboutToAct || word.waitCount == PACK_TIME_OUT,
        // It says where he will stand.
        AOIType.EntityMove => !scene.IsEntityExist(id),
        _ => false,
    };

    /// <summary>What he does, what holds him, and where he is put. All else are figures, of which the last word counts.</summary>
    private static bool IsDeed(AOIType type, SpObject record) => type switch
    {
        AOIType.EntityMove or AOIType.EntityRoll or AOIType.EntityFly or AOIType.EntitySkillNew or AOIType.TransmitPosition or
            AOIType.BuffAdd or AOIType.BuffRemove or AOIType.BuffUpdate => true,
        // What he is told to do in one breath with his life doesn't wait.
        AOIType.EntityInfoChanged => record["extraAttr"] is { } told && told[PropDefine.hp] is null &&
            Array.Exists(PropDefine.deeds, deed => told[deed] is not null),
        _ => false,
    };
}
