/*
 * Checks that the analyzer EventHandlerTypes compares the parameters of an event's handler with
 * the arguments that the event is raised with. Each case puts one call of Raise and one of Listen
 * into a subclass of Scene, and compiles it together with the small client. The analyzer has to
 * follow Raise through its overloads, its casts between the two enums and its forwarding, to find
 * out which arguments reach which kind of event.
 */
namespace Analyzers.Tests;

public sealed class EventHandlerTypesTests
{
    /// <summary>
    /// A small client with two kinds of events: those of a scene, and those of the whole client. The scene also raises
    /// some of its events for the whole client, with other arguments.
    /// </summary>
    private const string CLIENT = """
        namespace Kestrun;
        public delegate void LongHandler(long a);
        public delegate void LongAndIntHandler(long a, int b);
        public delegate void ArrayHandler(object[] all);
        public enum ClientEvent { Created = 1, Hurt = 2, Removed = 3 }
        public enum SceneEvent { Created = ClientEvent.Created, Hurt = ClientEvent.Hurt, Own = 500 }
        public class KxEvent
        {
            public void Reg(int id, System.Delegate handler) { }
            public void Exec(int id, long a) { }
            public void Exec(int id, long a, int b) { }
            public void Exec(int id, int a, int b) { }
            public void Exec(int id, object[] all) { }
        }
        public interface IForwarder { void Forward(SceneEvent id, int a, int b); }
        public class Scene
        {
            KxEvent mSceneEvents = new(), mClientEvents = new();
            IForwarder? mForwarder;
            public void Listen<T>(T id, LongHandler handler) where T : System.Enum { }
            public void Listen<T>(T id, LongAndIntHandler handler) where T : System.Enum { }
            public void Listen<T>(T id, ArrayHandler handler) where T : System.Enum { }
            public void Raise(ClientEvent id, long a) => mClientEvents.Exec((int)id, a);
            public void Raise(ClientEvent id, object[] all) => mClientEvents.Exec((int)id, all);
            public void Raise(SceneEvent id, long a) { mSceneEvents.Exec((int)id, a); Raise((ClientEvent)id, a); }
            public void Raise(SceneEvent id, long a, int b)
            {
                mSceneEvents.Exec((int)id, a, b);
                Raise((ClientEvent)id, new object[] { a, b });
            }
            public void Raise(SceneEvent id, int a, int b) => mForwarder?.Forward(id, a, b);
        }
        """;

    /// <summary>
    /// The types of the literals choose the overload of Raise. With (SceneEvent.Hurt, 1L, 2), the
    /// scene's event gets (long, int) and the client's event of the same number gets an object[].
    /// With (SceneEvent.Hurt, 1, 2), the overload for two ints is chosen, which only calls the
    /// forwarder, so the expected warning says (int, int). A case without a third value expects no
    /// warning. If the ID comes from a condition, directly or through a variable, each of its
    /// possible values counts as raised.
    /// </summary>
    [Theory]
    [InlineData("Raise(SceneEvent.Created, 1)", "Listen(SceneEvent.Created, (long a) => { })")]
    [InlineData("Raise(SceneEvent.Created, 1)", "Listen(SceneEvent.Created, (long a, int b) => { })",
        "Created, which is raised with (long)")]
    [InlineData("Raise(SceneEvent.Hurt, 1L, 2)", "Listen(SceneEvent.Hurt, (long a, int b) => { })")]
    [InlineData("Raise(SceneEvent.Hurt, 1, 2)", "Listen(SceneEvent.Hurt, (long a, int b) => { })",
        "Hurt, which is raised with (int, int)")]
    [InlineData("Raise(SceneEvent.Own, 1L)", "Listen(SceneEvent.Hurt, (long a) => { })", "Hurt, which is never raised")]
    // The scene passes the event on to the whole client, with an array instead of two arguments.
    [InlineData("Raise(SceneEvent.Hurt, 1L, 2)", "Listen(ClientEvent.Hurt, (object[] all) => { })")]
    [InlineData("Raise(SceneEvent.Hurt, 1L, 2)", "Listen(ClientEvent.Hurt, (long a, int b) => { })",
        "Hurt, which is raised with (object[])")]
    // The event is one of several.
    [InlineData("Raise(this is null ? SceneEvent.Created : SceneEvent.Own, 1L)", "Listen(SceneEvent.Own, (long a) => { })")]
    [InlineData(
        "var id = this is null ? SceneEvent.Created : SceneEvent.Own; Raise(id, 1L)", "Listen(SceneEvent.Own, (long a) => { })")]
    public async Task A_handler_whose_parameters_dont_match_the_arguments_of_its_event_is_reported(
        string raise, string listen, string? warning = null)
    {
        // The class derives from Scene so that the statements can call Raise and Listen without an
        // object.
        string code = $"namespace Kestrun;\nclass Example : Scene {{ void Run() {{\n{raise};\n{listen};\n}} }}";

        string[] warnings = await Compiler.GetWarnings(new EventHandlerTypes(), [], ("Client.cs", CLIENT), ("Example.cs", code));

        // Only the end of the message is compared, which names the event and its real arguments.
        // Assert.Single also fails if the same handler is reported twice.
        if (warning is null)
            Assert.Empty(warnings);
        else
            Assert.EndsWith(warning, Assert.Single(warnings));
    }
}
