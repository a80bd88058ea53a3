using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// The base of cases that find out what things cost: of each kind many are put around the hero for a while, and the frames
/// are timed. Each kind makes a line in a table.
/// </summary>
public abstract class CostCase : BaseCase
{
    /// <summary>As many frames as a second has for the values of these cases, and how many milliseconds one takes at rest.</summary>
    private const int FRAMES = 30, REST = 33;
    private const int DISTANCE = 10;

    private enum State { Init, Create, Wait, Destory }

    protected int CREATE_COUNT = 100;
    /// <summary>What the line is about; without it there is none.</summary>
    protected string mCurPath = "";

    private State mCurState;
    private int WAIT_FRAME = 150;
    private int waitCount;
    private int mTick;
    private HeroData? mHeroData;

    protected abstract bool HasMore { get; }

    public override void Enter(string[] param)
    {
        CREATE_COUNT = ToInt(param, 0);
        int seconds = ToInt(param, 1);
        if (CREATE_COUNT < 1 || seconds < 1)
            throw new FormatException("the number and the seconds must be at least 1");
        WAIT_FRAME = seconds * FRAMES;
    }

    /// <summary>What was being measured still gets its line.</summary>
    public override void Exit()
    {
        Finish();
        DestoryFile();
    }

    public override void Update()
    {
        if (mHeroData is null)
        {
            mHeroData = SceneHelper.GetHeroData();
            return;
        }
        switch (mCurState)
        {
            case State.Init:
                mCurState = State.Create;
                break;
            case State.Create when HasMore:
                CreateNext();
                mCurState = State.Wait;
                break;
            case State.Wait:
                StepWaitSeconds();
                break;
            case State.Destory:
                Finish();
                break;
        }
    }

    public override bool CanQuit() => !HasMore && mCurState == State.Create;

    /// <summary>Brings in many of the next kind.</summary>
    protected abstract void CreateNext();

    /// <summary>In each frame while they are there.</summary>
    protected virtual void Watch() { }

    protected abstract void RemoveAll();

    /// <summary>Writes the line, unless there is nothing to say.</summary>
    /// <param name="time">The milliseconds that a frame took on average, over those that one takes at rest.</param>
    protected abstract void Report(int time);

    /// <summary>A place on the ground around the hero.</summary>
    protected Vector3 ChoosePlace() => mHeroData!.coreData.position + new Vector3(
        RandomHelper.RandomInt(DISTANCE, -DISTANCE), 0, RandomHelper.RandomInt(DISTANCE, -DISTANCE));

    protected void WriteLine(string file, params object[] fields) =>
        WriteFile(file, string.Join(',', fields.Select(field => Convert.ToString(field, CultureInfo.InvariantCulture))));

    private void StepWaitSeconds()
    {
        Watch();
        mTick += (int)(Time.RealDelta * 1000);
        if (++waitCount <= WAIT_FRAME)
            return;
        mCurState = State.Destory;
        waitCount = 0;
    }

    private void Finish()
    {
        RemoveAll();
        // One that was broken off has only these.
        int frames = waitCount > 0 ? waitCount : WAIT_FRAME;
        mCurState = State.Create;
        waitCount = 0;
        Report(mTick / frames - REST);
        mTick = 0;
    }
}
