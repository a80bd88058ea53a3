using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// Lies between the client and a server, and is as long and narrow as a journey wants it. Time passes on it only by
/// <see cref="Step"/>, as it does for both.
/// </summary>
internal sealed class SlowProxy : IDisposable
{
    private const int PIECE = 1024;

    private readonly int mTarget;
    private readonly Random mDice;
    private readonly TcpService mService;
    private readonly List<Lane> mLanes = [];
    private double mNow;

    /// <param name="seed">Of how unevenly all travels.</param>
    public SlowProxy(int target, int seed)
    {
        mTarget = target;
        mDice = new Random(seed);
        mService = new TcpService(0, Serve);
    }

    public int Port => mService.Port;

    /// <summary>Seconds that each way takes, and how many more at most.</summary>
    public float Delay { get; set; }
    public float Jitter { get; set; }

    /// <summary>Bytes a second, each way.</summary>
    public float Bandwidth { get; set; } = float.PositiveInfinity;

    /// <summary>What has arrived at the client so far.</summary>
    public long BytesToClient { get; private set; }

    public void Dispose() => mService.Dispose();

    /// <summary>Breaks all connections. What is on its way is lost.</summary>
    public void CutConnections()
    {
        lock (mLanes)
            mLanes.ForEach(lane => lane.To.Close());
    }

    public void Step(float seconds)
    {
        lock (mLanes)
        {
            mNow += seconds;
            foreach (Lane lane in mLanes)
                Carry(lane, seconds);
        }
    }

    private void Carry(Lane lane, float seconds)
    {
        // Room that isn't used is gone.
        lane.Room = Math.Min(lane.Room, 0) + Bandwidth * seconds;
        while (lane.Room > 0 && lane.OnWay.TryPeek(out var next) && next.Due <= mNow)
        {
            lane.OnWay.Dequeue();
            lane.Room -= next.Bytes.Length;
            BytesToClient += lane.IsToClient ? next.Bytes.Length : 0;
            try
            {
                if (next.Bytes.Length > 0)
                    lane.To.Write(next.Bytes);
                else
                    lane.HangUp();
            }
            catch (Exception e) when (e is IOException or ObjectDisposedException or SocketException)
            {
                // Nobody is there any more, which the other lane notices too.
                return;
            }
        }
    }

    private async Task Serve(NetworkStream client, CancellationToken end)
    {
        using var connection = new TcpClient("127.0.0.1", mTarget) { NoDelay = true };
        await using NetworkStream server = connection.GetStream();
        Lane[] lanes = [new(client, IsToClient: true), new(server, IsToClient: false)];
        lock (mLanes)
            mLanes.AddRange(lanes);
        try
        {
            Task[] ways = [Fill(server, lanes[0], end), Fill(client, lanes[1], end)];
            // Who hangs up is still heard, and may still hear something. One whose connection breaks isn't.
            if ((await Task.WhenAny(ways)).IsCompletedSuccessfully)
                await Task.WhenAll(ways);
        }
        finally
        {
            lock (mLanes)
                mLanes.RemoveAll(lanes.Contains);
        }
    }

    private async Task Fill(NetworkStream from, Lane lane, CancellationToken end)
    {
        byte[] buffer = new byte[PIECE];
        int count;
        do
        {
            count = await from.ReadAsync(buffer, end);
            lock (mLanes)
            {
                // Nothing overtakes, nor does the end.
                lane.Last = Math.Max(lane.Last, mNow + Delay + Jitter * mDice.NextSingle());
                lane.OnWay.Enqueue((lane.Last, buffer[..count]));
            }
        }
        while (count > 0);
        await lane.End.WaitAsync(end);
    }

    private sealed record Lane(NetworkStream To, bool IsToClient)
    {
        private readonly TaskCompletionSource mEnd = new(TaskCreationOptions.RunContinuationsAsynchronously);

        /// <summary>All has been carried.</summary>
        public Task End => mEnd.Task;
        public Queue<(double Due, byte[] Bytes)> OnWay { get; } = new();
        public double Last { get; set; }
        public float Room { get; set; }

        public void HangUp()
        {
            mEnd.SetResult();
            To.Socket.Shutdown(SocketShutdown.Send);
        }
    }
}
