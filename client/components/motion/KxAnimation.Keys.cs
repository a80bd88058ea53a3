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
    /// <summary>Grows whenever the motion or its keys are exchanged.</summary>
    private int mKeyVersion;

    public void AddKeyFrame(KeyFrameType type, float time, int index)
    {
        if (mKeyCount == mKeyDatas.Count)
            mKeyDatas.Add(new KeyData());
        KeyData key = mKeyDatas[mKeyCount++];
        (key.type, key.time, key.index, key.check) = (type, time, index, false);
    }

    public void ClearKeyData()
    {
        BeginKeys();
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

    private void BeginKeys()
    {
        mProccess = 0;
        mKeyVersion++;
    }

    /// <summary>Tells of those that are due, in their order.</summary>
    /// <param name="isAgain">A new round begins, in which all of them happen again.</param>
    /// <returns>False when one of them led to another motion, to which the rest of the frame doesn't belong.</returns>
    private bool PassKeys(bool isAgain)
    {
        int version = mKeyVersion;
        for (int i = 0; i < mKeyCount; i++)
        {
            KeyData key = mKeyDatas[i];
            if (mLength > 0 && key.time > mLength)
                key.time = mLength - BEFORE_END;
            if (!key.check && key.time <= mProccess)
            {
                key.check = true;
                SendEvent(ComEvent.MOTION_KEY_EVENT, (long)key.type, key.index);
                if (mKeyVersion != version)
                    return false;
            }
            if (isAgain)
                key.check = false;
        }
        return true;
    }
}
