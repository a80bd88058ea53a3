namespace Analyzers.Tests;

public sealed class EventHandlerTypesTests
{
    private const string CLIENT = """
        namespace Kestrun;
        public delegate void One(long a);
        public delegate void Two(long a, int b);
        public delegate void Any(object[] all);
        public enum All { Born = 1, Hurt = 2, Gone = 3 }
        public enum Near { Born = All.Born, Hurt = All.Hurt, Own = 500 }
        public class KxEvent
        {
            public void Reg(int id, System.Delegate handler) { }
            public void Exec(int id, long a) { }
            public void Exec(int id, long a, int b) { }
            public void Exec(int id, int a, int b) { }
            public void Exec(int id, object[] all) { }
        }
        public interface IPost { void Post(Near id, int a, int b); }
        public class Scene
        {
            KxEvent mNear = new(), mAll = new();
            IPost? mPost;
            public void Listen<T>(T id, One handler) where T : System.Enum { }
            public void Listen<T>(T id, Two handler) where T : System.Enum { }
            public void Listen<T>(T id, Any handler) where T : System.Enum { }
            public void Raise(All id, long a) => mAll.Exec((int)id, a);
            public void Raise(All id, object[] all) => mAll.Exec((int)id, all);
            public void Raise(Near id, long a) { mNear.Exec((int)id, a); Raise((All)id, a); }
            public void Raise(Near id, long a, int b) { mNear.Exec((int)id, a, b); Raise((All)id, new object[] { a, b }); }
            public void Raise(Near id, int a, int b) => mPost?.Post(id, a, b);
        }
        """;

    [Theory]
    [InlineData("Raise(Near.Born, 1)", "Listen(Near.Born, (long a) => { })")]
    [InlineData("Raise(Near.Born, 1)", "Listen(Near.Born, (long a, int b) => { })", "Born, which comes with (long)")]
    [InlineData("Raise(Near.Hurt, 1L, 2)", "Listen(Near.Hurt, (long a, int b) => { })")]
    [InlineData("Raise(Near.Hurt, 1, 2)", "Listen(Near.Hurt, (long a, int b) => { })", "Hurt, which comes with (int, int)")]
    [InlineData("Raise(Near.Own, 1L)", "Listen(Near.Hurt, (long a) => { })", "Hurt, which comes with nothing: nobody raises it")]
    // On its way to the whole client it changes.
    [InlineData("Raise(Near.Hurt, 1L, 2)", "Listen(All.Hurt, (object[] all) => { })")]
    [InlineData("Raise(Near.Hurt, 1L, 2)", "Listen(All.Hurt, (long a, int b) => { })", "Hurt, which comes with (object[])")]
    // One of several.
    [InlineData("Raise(this is null ? Near.Born : Near.Own, 1L)", "Listen(Near.Own, (long a) => { })")]
    [InlineData("var id = this is null ? Near.Born : Near.Own; Raise(id, 1L)", "Listen(Near.Own, (long a) => { })")]
    public async Task Who_listens_for_other_arguments_than_any_that_come_is_found(
        string raise, string listen, string? found = null)
    {
        string being = $"namespace Kestrun;\nclass Being : Scene {{ void Do() {{\n{raise};\n{listen};\n}} }}";
        string[] all = await Compiler.Find(new EventHandlerTypes(), [], ("Client.cs", CLIENT), ("Being.cs", being));
        if (found is null)
            Assert.Empty(all);
        else
            Assert.EndsWith(found, Assert.Single(all));
    }
}
