using System.Runtime.CompilerServices;
using System.Runtime.InteropServices;
using Xunit;

namespace Engine.Tests.Graphics;

public sealed unsafe class GpuFencesTests : WorldTest
{
    /// <summary>What the driver calls otherwise.</summary>
    private static nint mTell, mDestroy;
    private static int mTold, mBroken;

    protected override HostOptions Options => new() { Window = true, Width = 64, Height = 64 };

    /// <summary>
    /// The system may hold up a thread of the driver just when it has told that a part is drawn, and has yet to unlock the fence.
    /// Here it always does.
    /// </summary>
    [WindowFact]
    public void No_fence_goes_while_a_thread_of_the_driver_still_has_it_locked()
    {
        Step();
        using DriverCalls? driver = DriverCalls.Of("swrast_dri.so") ?? DriverCalls.Of("libgallium");
        if (!Gpu.IsSoftware || driver is null)
            return;
        (mTold, mBroken) = (0, 0);
        delegate* unmanaged[Cdecl]<nint, int> tell = &Tell, destroy = &Destroy;
        driver.Replace("pthread_cond_broadcast", (nint)tell, out mTell);
        driver.Replace("pthread_mutex_destroy", (nint)destroy, out mDestroy);
        Assert.True(mTell != 0 && mDestroy != 0);

        RenderTexture[] pictures = [new(32, 32), new(32, 32)];
        for (int i = 0; i < 300; i++)
        {
            pictures[i % 2].Target.BindForDrawing();
            Gpu.Clear(depth: true, color: true, Color.White);
            Thread.Sleep(i % 5);
        }
        Step();
        Assert.True(mTold > 0);
        Assert.Equal(0, mBroken);
    }

    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Tell(nint condition)
    {
        Interlocked.Increment(ref mTold);
        int result = ((delegate* unmanaged[Cdecl]<nint, int>)mTell)(condition);
        Thread.Sleep(1);
        return result;
    }

    /// <summary>A lock begins with a number that is 0 while nobody has it.</summary>
    [UnmanagedCallersOnly(CallConvs = [typeof(CallConvCdecl)])]
    private static int Destroy(nint mutex)
    {
        if (Volatile.Read(ref *(int*)mutex) != 0)
            Interlocked.Increment(ref mBroken);
        return ((delegate* unmanaged[Cdecl]<nint, int>)mDestroy)(mutex);
    }
}
