namespace Kestrun.Com;

/// <content>The key frames of the motion that plays. Each happens once in a round.</content>
public sealed partial class KxAnimation
{
    /// <summary>Keys after a motion's end happen so long before it.</summary>
    private const float BEFORE_END = 0.0001f;

    /// <summary>More than there are: the rest waits to be used again.</summary>
    private readonly List<KeyData> mKeyDatas = [];
    private int mKeyCount;
    /// <summary>Seconds since the motion began.</summary>
    private float mProccess;
    /// <summary>Another number for each start of a motion, and for other keys.</summary>
    private int mRun;

    /// <summary>
    /// Behind those that happen earlier or at the same time. However long a frame is, a blow lands before the next box looks for
    /// somebody.
    /// </summary>
    public void AddKeyFrame(KeyFrameType type, float time, int index)
    {
        if (mKeyCount == mKeyDatas.Count)
            mKeyDatas.Add(new KeyData());
        KeyData key = mKeyDatas[mKeyCount];
        (key.type, key.time, key.index, key.check) = (type, time, index, false);
        int place = mKeyCount++;
        for (; place > 0 && mKeyDatas[place - 1].time > time; place--)
            mKeyDatas[place] = mKeyDatas[place - 1];
        mKeyDatas[place] = key;
    }

    public void ClearKeyData()
    {
        Restart();
        mKeyCount = 0;
    }

    /// <summary>Takes them over. Others use the same list.</summary>
    public void SetKeyData(List<KeyData>? keys)
    {
        ClearKeyData();
        if (keys is null)
            return;
        foreach (KeyData key in keys)
            AddKeyFrame(key.type, key.time, key.index);
    }

    private void Restart()
    {
        mProccess = 0;
        mRun++;
    }

    /// <summary>
    /// Tells of those that are due, in their order. When one of them leads to another motion, the rest of this frame
    /// doesn't belong to that.
    /// </summary>
    /// <param name="isAgain">A new round begins, in which all of them happen again.</param>
    private void PassKeys(int run, bool isAgain)
    {
        for (int i = 0; i < mKeyCount && mRun == run; i++)
        {
            KeyData key = mKeyDatas[i];
            if (mLength > 0 && key.time > mLength)
                key.time = mLength - BEFORE_END;
            bool isDue = !key.check && key.time <= mProccess;
            key.check = (key.check || isDue) && !isAgain;
            if (isDue)
                SendEvent(ComEvent.MOTION_KEY_EVENT, (long)key.type, key.index);
        }
    }
}
