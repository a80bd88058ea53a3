using System.Globalization;
using System.Numerics;
using Engine;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// The base class of cases that measure how long effects or shaders take to draw. For each of them, many instances are
/// created around the hero for some time, and the duration of the frames is measured. The result is a line in a table.
/// </summary>
public abstract class CostCase : BaseCase
{
    /// <summary>The assumed number of frames in a second. It converts the parameter for seconds to frames.</summary>
    private const int FRAMES_PER_SECOND = 30;
    /// <summary>The duration of a frame in milliseconds if there are 30 frames in a second.</summary>
    private const int NORMAL_FRAME_TIME = 33;
    private const int DISTANCE = 10;

    private enum State { Init, Create, Wait, Destory }

    protected int CREATE_COUNT = 100;
    /// <summary>
    /// The path of the measured effect or the name of the measured shader, for the table. If it is empty, no line is
    /// written.
    /// </summary>
    protected string mCurPath = "";

    private State mCurState;
    /// <summary>The number of frames in a complete measurement.</summary>
    private int WAIT_FRAME = 150;
    /// <summary>The number of frames in the current measurement so far, or 0 if it is complete.</summary>
    private int waitCount;
    /// <summary>The duration of all frames in this measurement, in milliseconds.</summary>
    private int mTick;
    private HeroData? mHeroData;

    protected abstract bool HasMoreKinds { get; }

    public override void Enter(string[] param)
    {
        CREATE_COUNT = ParseInt(param, 0);
        int seconds = ParseInt(param, 1);
        if (CREATE_COUNT < 1 || seconds < 1)
            throw new FormatException("the number and the seconds must be at least 1");
        WAIT_FRAME = seconds * FRAMES_PER_SECOND;
    }

    /// <summary>Ends the case. The interrupted measurement is still written to the table.</summary>
    public override void Exit()
    {
        FinishMeasurement();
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
            case State.Create when HasMoreKinds:
                CreateNextMeasuredObjects();
                mCurState = State.Wait;
                break;
            case State.Wait:
                StepWaitSeconds();
                break;
            case State.Destory:
                FinishMeasurement();
                break;
        }
    }

    public override bool CanQuit() => !HasMoreKinds && mCurState == State.Create;

    /// <summary>Creates the instances of the next effect or shader.</summary>
    protected abstract void CreateNextMeasuredObjects();

    /// <summary>Called in each frame during a measurement.</summary>
    protected virtual void UpdateMeasurement() { }

    protected abstract void RemoveAll();

    /// <summary>Writes the result of a measurement to the table. Does nothing if there is no result.</summary>
    /// <param name="time">The average duration of a frame, minus that of a normal frame, in milliseconds.</param>
    protected abstract void WriteResult(int time);

    /// <summary>Returns a random position on the ground around the hero.</summary>
    protected Vector3 GetRandomPosition() => mHeroData!.coreData.position + new Vector3(
        RandomHelper.RandomInt(max: DISTANCE, min: -DISTANCE), 0, RandomHelper.RandomInt(max: DISTANCE, min: -DISTANCE));

    protected void WriteLine(string file, params object[] fields) =>
        WriteFile(file, string.Join(',', fields.Select(field => Convert.ToString(field, CultureInfo.InvariantCulture))));

    private void StepWaitSeconds()
    {
        UpdateMeasurement();
        // Add the duration of this frame in milliseconds. FinishMeasurement calculates the average.
        mTick += (int)(Time.RealDelta * 1000);
        waitCount++;
        if (waitCount <= WAIT_FRAME)
            return;
        mCurState = State.Destory;
        waitCount = 0;
    }

    private void FinishMeasurement()
    {
        RemoveAll();
        // waitCount is 0 after a complete measurement. An interrupted one has fewer frames than planned.
        int frames = waitCount > 0 ? waitCount : WAIT_FRAME;
        mCurState = State.Create;
        waitCount = 0;
        WriteResult(mTick / frames - NORMAL_FRAME_TIME);
        mTick = 0;
    }
}
