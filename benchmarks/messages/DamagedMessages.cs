using System.Diagnostics;
using System.Text;
using Engine;
using Engine.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Lets the message codec read millions of damaged messages and schemas:
/// dotnet run -c Release --project benchmarks -- mutations 10000000. The codec must read or refuse each of them quickly, and use no
/// more memory in the end. Run this after changes of the codec.
/// </summary>
internal sealed class DamagedMessages(int seed)
{
    /// <summary>One in this many inputs is a schema, the others are messages.</summary>
    private const int INPUTS_PER_SCHEMA = 10;
    private const int REPORTS = 10;
    /// <summary>The tag of "greet" in the schema.</summary>
    private const int GREET_TAG = 7;

    private const string SCHEMA = """
        .Person {
            name 0 : string
            age 1 : integer
            married 2 : boolean
            friends 3 : *Person
            scores 5 : *integer
            flags 6 : *boolean
            titles 7 : *string
            home 8 : Address
            byCity 9 : *Address(city)
        }
        .Address {
            city 0 : string
            number 1 : integer
        }
        greet 7 {
            request {
                who 0 : Person
            }
            response {
                who 0 : Person
            }
        }

        """;

    private readonly Random mRandom = new(seed);
    private readonly SpRpc mRpc = SpRpc.Create(SCHEMA, "Address")!;
    private readonly SpStream mInput = new(4096);
    private readonly List<byte[]> mMessages = [];
    private long mRead;
    private long mRefused;

    public static int Run(long count)
    {
        TextWriter console = Console.Out;
        // Don't print the many warnings of the codec.
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        using var host = new Host(new HostOptions());
        var run = new DamagedMessages(seed: 20);
        run.CreateMessages();
        TimeSpan slowest = TimeSpan.Zero;
        long start = Stopwatch.GetTimestamp();
        for (long i = 0; i < count; i++)
        {
            long inputStart = Stopwatch.GetTimestamp();
            if (i % INPUTS_PER_SCHEMA == 0)
                run.ReadDamagedSchema();
            else
                run.ReadDamagedMessage();
            TimeSpan elapsed = Stopwatch.GetElapsedTime(inputStart);
            if (elapsed > slowest)
                slowest = elapsed;
            if ((i + 1) % (count / REPORTS) == 0)
            {
                // The log keeps its lines in memory until the next frame.
                host.Step(0);
                console.WriteLine($"{i + 1,12:N0} inputs, {run.mRead:N0} read, {run.mRefused:N0} refused, " +
                    $"{Stopwatch.GetElapsedTime(start).TotalSeconds:F0} s, " +
                    $"slowest {slowest.TotalMilliseconds:F1} ms, " +
                    $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB in use");
            }
        }

        return 0;
    }

    private void CreateMessages()
    {
        mRpc.Attach(SCHEMA);
        for (int i = 0; i < 50; i++)
        {
            SpObject args = ProtoHelper.GetObj();
            args.Insert("who", CreatePerson(friendDepth: 3));
            var packed = new SpStream(4096);
            if (mRpc.Request("greet", args, 0, packed, withHeader: false))
                mMessages.Add(packed.Buffer[..packed.Length]);
        }
    }

    /// <param name="friendDepth">How many levels of friends the person can have: friends, their friends, and so on.</param>
    private SpObject CreatePerson(int friendDepth)
    {
        SpObject person = ProtoHelper.GetObj();
        SpObject friends = ProtoHelper.GetObj();
        SpObject scores = ProtoHelper.GetObj();
        SpObject home = ProtoHelper.GetObj();
        int itemCount = mRandom.Next(4);
        for (int i = 0; i < itemCount; i++)
        {
            scores.Append(mRandom.NextInt64());
            if (friendDepth > 0)
                friends.Append(CreatePerson(friendDepth - 1));
        }

        home.Insert("city", new string('x', mRandom.Next(20)));
        home.Insert("number", mRandom.Next());
        person.Insert("name", $"person {mRandom.Next(100)}");
        person.Insert("age", mRandom.Next(100_000));
        person.Insert("married", mRandom.Next(2) == 0);
        person.Insert("friends", friends);
        person.Insert("scores", scores);
        person.Insert("home", home);
        return person;
    }

    /// <summary>
    /// Reads half of the messages like records, which aren't packed, and the other half like packed responses.
    /// </summary>
    private void ReadDamagedMessage()
    {
        byte[] message = mMessages[mRandom.Next(mMessages.Count)];
        message.CopyTo(mInput.Buffer, 0);
        int length = DataCorruption.Apply(mInput.Buffer.AsSpan(0, message.Length), mRandom);
        mInput.Init(0, length, length);
        SpRpcResult? result;
        if (mRandom.Next(2) == 0)
            result = mRpc.Decode(mInput, GREET_TAG);
        else
        {
            // A response is only read if there was a request before.
            mRpc.Request("greet", null, 1, new SpStream(0), withHeader: false);
            result = mRpc.Dispatch(mInput, 1, withHeader: false);
        }

        Count(isRead: result?.Arg is not null);
        result?.Arg?.DestroyObj();
    }

    private void ReadDamagedSchema()
    {
        byte[] text = Encoding.ASCII.GetBytes(SCHEMA);
        int length = DataCorruption.Apply(text, mRandom);
        try
        {
            SpTypeManager types = SpTypeManager.Import(Encoding.ASCII.GetString(text, 0, length));
            byte[] message = mMessages[mRandom.Next(mMessages.Count)];
            types.Codec.Decode("Person", new SpStream(message, 0, message.Length, message.Length))?.DestroyObj();
            Count(isRead: true);
        }
        catch (Exception e) when (e is FormatException or OverflowException or ArgumentException)
        {
            Count(isRead: false);
        }
    }

    private void Count(bool isRead)
    {
        if (isRead)
            mRead++;
        else
            mRefused++;
    }
}
