using System.Net.Sockets;
using Kestrun.Server;

namespace Kestrun.Journeys;

/// <summary>
/// A proxy between clients and a server that makes the connections slow, uneven or narrow, or breaks them. It has no clock: time passes
/// only by <see cref="Step"/>.
/// </summary>
internal sealed class SlowProxy : IDisposable
{
    /// <summary>The greatest number of bytes that travel together.</summary>
    private const int MAX_CHUNK_LENGTH = 1024;

    private readonly int mServerPort;
    private readonly Random mRandom;
    private readonly TcpService mService;
    /// <summary>Two for each connection: one to the client, and one to the server. Locked by whoever uses the directions.</summary>
    private readonly List<Direction> mDirections = [];
    /// <summary>Seconds.</summary>
    private double mNow;

    /// <param name="seed">The seed of the random delays, see <see cref="Jitter"/>.</param>
    public SlowProxy(int serverPort, int seed)
    {
        mServerPort = serverPort;
        mRandom = new Random(seed);
        mService = new TcpService(0, Serve);
    }

    public int Port => mService.Port;

    /// <summary>The seconds that data needs in each direction.</summary>
    public float Delay { get; set; }
    /// <summary>The greatest random addition to the delay, in seconds.</summary>
    public float Jitter { get; set; }

    /// <summary>Bytes per second, in each direction.</summary>
    public float Bandwidth { get; set; } = float.PositiveInfinity;

    /// <summary>The number of bytes that clients have received so far.</summary>
    public long BytesToClient { get; private set; }

    public void Dispose() => mService.Dispose();

    /// <summary>Breaks all connections. Data on its way is lost.</summary>
    public void CutConnections()
    {
        lock (mDirections)
            mDirections.ForEach(direction => direction.Target.Close());
    }

    /// <summary>Lets time pass, and delivers the data that has arrived by then.</summary>
    public void Step(float seconds)
    {
        lock (mDirections)
        {
            mNow += seconds;
            foreach (Direction direction in mDirections)
                Deliver(direction, seconds);
        }
    }

    private void Deliver(Direction direction, float seconds)
    {
        // Bandwidth that wasn't used in the last step is lost. A chunk that was too large for it is paid off first.
        direction.FreeBytes = Math.Min(direction.FreeBytes, 0) + Bandwidth * seconds;
        while (direction.FreeBytes > 0 && direction.Chunks.TryPeek(out var chunk) && chunk.ArrivalTime <= mNow)
        {
            direction.Chunks.Dequeue();
            direction.FreeBytes -= chunk.Bytes.Length;
            if (direction.IsToClient)
                BytesToClient += chunk.Bytes.Length;
            try
            {
                if (chunk.Bytes.Length > 0)
                    direction.Target.Write(chunk.Bytes);
                else
                    direction.End();
            }
            catch (Exception e) when (e is IOException or ObjectDisposedException or SocketException)
            {
                // The target has closed the connection. The task of the other direction notices that, too, and ends both.
                return;
            }
        }
    }

    private async Task Serve(NetworkStream client, CancellationToken end)
    {
        using var connection = new TcpClient("127.0.0.1", mServerPort) { NoDelay = true };
        await using NetworkStream server = connection.GetStream();
        var toClient = new Direction(client, IsToClient: true);
        var toServer = new Direction(server, IsToClient: false);
        lock (mDirections)
            mDirections.AddRange([toClient, toServer]);
        try
        {
            Task[] tasks = [Receive(server, toClient, end), Receive(client, toServer, end)];
            Task firstEnded = await Task.WhenAny(tasks);
            // After a normal end of one direction, the other one can still carry data. After an error, both end.
            if (firstEnded.IsCompletedSuccessfully)
                await Task.WhenAll(tasks);
        }
        finally
        {
            lock (mDirections)
                mDirections.RemoveAll(direction => direction == toClient || direction == toServer);
        }
    }

    /// <summary>Reads from one side until that closes the connection, and waits until everything is delivered.</summary>
    private async Task Receive(NetworkStream source, Direction direction, CancellationToken end)
    {
        byte[] buffer = new byte[MAX_CHUNK_LENGTH];
        int count;
        do
        {
            count = await source.ReadAsync(buffer, end);
            lock (mDirections)
            {
                // Data arrives in its order. The end of the connection is a chunk without bytes, and arrives last.
                double arrivalTime = mNow + Delay + Jitter * mRandom.NextSingle();
                direction.LastArrivalTime = Math.Max(direction.LastArrivalTime, arrivalTime);
                direction.Chunks.Enqueue((direction.LastArrivalTime, buffer[..count]));
            }
        }
        while (count > 0);
        await direction.Ended.WaitAsync(end);
    }

    /// <summary>One direction of a connection.</summary>
    private sealed record Direction(NetworkStream Target, bool IsToClient)
    {
        private readonly TaskCompletionSource mEnded = new(TaskCreationOptions.RunContinuationsAsynchronously);

        /// <summary>Completes when everything is delivered.</summary>
        public Task Ended => mEnded.Task;
        public Queue<(double ArrivalTime, byte[] Bytes)> Chunks { get; } = new();
        public double LastArrivalTime { get; set; }
        /// <summary>How many bytes the direction can still carry in this step.</summary>
        public float FreeBytes { get; set; }

        public void End()
        {
            mEnded.SetResult();
            Target.Socket.Shutdown(SocketShutdown.Send);
        }
    }
}
