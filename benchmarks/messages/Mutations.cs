/*
 * Runs a fuzz test with a fixed seed against the sproto codec. Run first creates valid messages,
 * then loops over the inputs: ReadMessage damages a message and reads it with the intact schema,
 * while ReadSchema damages the schema and reads an intact message with it. Both report to Count,
 * and Run prints the totals, the slowest input and the memory at intervals. One Random serves the
 * creation, the choice and the damage, so an additional draw anywhere changes the inputs that
 * follow.
 */
using System.Diagnostics;
using System.Text;
using Engine;
using Engine.Tests;

namespace Kestrun.Benchmarks;

/// <summary>
/// Feeds the message codec with millions of damaged messages and schemas: it must refuse or read them, quickly, and
/// keep no memory. For when the codec changes: dotnet run -c Release --project benchmarks -- mutations 10000000
/// </summary>
internal sealed class Mutations(int seed)
{
    private const int SCHEMA_SHARE = 10;
    private const int REPORTS = 10;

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
        // Kept before the output is redirected, as the reports would otherwise vanish along with
        // the warnings.
        TextWriter console = Console.Out;
        // The codec's warnings would fill the screen.
        Console.SetOut(TextWriter.Null);
        Console.SetError(TextWriter.Null);
        using var host = new Host(new HostOptions());
        var run = new Mutations(seed: 20);
        // Must come before the loop, because both read methods pick from mMessages and fail if it
        // is empty.
        run.WriteMessages();
        TimeSpan slowest = TimeSpan.Zero;
        long start = Stopwatch.GetTimestamp();
        for (long i = 0; i < count; i++)
        {
            long before = Stopwatch.GetTimestamp();
            // The inputs 0, 10, 20 and so on are schemas.
            if (i % SCHEMA_SHARE == 0)
                run.ReadSchema();
            else
                run.ReadMessage();
            TimeSpan taken = Stopwatch.GetElapsedTime(before);
            slowest = taken > slowest ? taken : slowest;
            // With 10,000,000 inputs there is a report after each 1,000,000. The count must be at
            // least REPORTS, as the integer division would otherwise give a divisor of zero.
            if ((i + 1) % (count / REPORTS) == 0)
            {
                // The log keeps its lines until a frame hands them on.
                host.Step(0);
                // The forced collection leaves only memory that is still referenced, so figures
                // that rise from report to report point to a leak. It runs outside the time of a
                // single input, but counts towards the total seconds.
                console.WriteLine($"{i + 1,12:N0} inputs, {run.mRead:N0} read, {run.mRefused:N0} refused, " +
                    $"{Stopwatch.GetElapsedTime(start).TotalSeconds:F0} s, " +
                    $"slowest {slowest.TotalMilliseconds:F1} ms, " +
                    $"{GC.GetTotalMemory(forceFullCollection: true) / 1024:N0} KB held");
            }
        }

        return 0;
    }

    private void WriteMessages()
    {
        mRpc.Attach(SCHEMA);
        for (int i = 0; i < 50; i++)
        {
            SpObject args = ProtoHelper.GetObj();
            args.Insert("who", MakePerson(3));
            var packed = new SpStream(4096);
            // Keeps a copy cut to the written length, and only if the request could be encoded, so
            // there are at most 50 messages.
            if (mRpc.Request("greet", args, 0, packed, withHeader: false))
                mMessages.Add(packed.Buffer[..packed.Length]);
        }
    }

    /// <summary>
    /// Each level has 0 to 3 friends, and depth 0 ends the recursion. Depth 3 thus gives at most 1
    /// + 3 + 9 + 27 = 40 persons in a message.
    /// </summary>
    private SpObject MakePerson(int depth)
    {
        SpObject person = ProtoHelper.GetObj();
        SpObject friends = ProtoHelper.GetObj();
        SpObject scores = ProtoHelper.GetObj();
        SpObject home = ProtoHelper.GetObj();
        // One count serves both lists: a person has as many scores as friends, except at depth 0,
        // where the list of friends stays empty.
        for (int i = mRandom.Next(4); i > 0; i--)
        {
            scores.Append(mRandom.NextInt64());
            if (depth > 0)
                friends.Append(MakePerson(depth - 1));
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

    /// <summary>Half of them as they come from the wire, half as records, which aren't packed.</summary>
    private void ReadMessage()
    {
        byte[] message = mMessages[mRandom.Next(mMessages.Count)];
        // The damage is done to this copy, so the message in the list stays valid for later
        // inputs.
        message.CopyTo(mInput.Buffer, 0);
        // The damage can change the length, so the stream is set up with the returned one.
        int length = DataCorruption.Apply(mInput.Buffer.AsSpan(0, message.Length), mRandom);
        mInput.Init(0, length, length);
        SpRpcResult? result;
        if (mRandom.Next(2) == 0)
            result = mRpc.Decode(mInput, 7);
        else
        {
            // Opens session 1 with a request, so that Dispatch can take the input for the response
            // to it.
            mRpc.Request("greet", null, 1, new SpStream(0), withHeader: false);
            result = mRpc.Dispatch(mInput, 1, withHeader: false);
        }

        // A missing result counts as refused. Exceptions aren't caught here, so one thrown by the
        // codec ends the run.
        Count(result?.Arg is not null);
        result?.Arg?.DestroyObj();
    }

    private void ReadSchema()
    {
        // Encoded anew for each input, so that damage doesn't add up.
        byte[] text = Encoding.ASCII.GetBytes(SCHEMA);
        int length = DataCorruption.Apply(text, mRandom);
        try
        {
            SpTypeManager types = SpTypeManager.Import(Encoding.ASCII.GetString(text, 0, length));
            byte[] message = mMessages[mRandom.Next(mMessages.Count)];
            types.Codec.Decode("Person", new SpStream(message, 0, message.Length, message.Length))?.DestroyObj();
            // Counts as read once the schema was imported and decoding didn't throw, even if the
            // result is null.
            Count(true);
        }
        catch (Exception e) when (e is FormatException or OverflowException or ArgumentException)
        {
            // These three kinds of exception count as a proper refusal; others end the run.
            Count(false);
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
