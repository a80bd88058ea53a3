using System.Collections.Concurrent;
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Analyzers;

/// <summary>
/// Finds event handlers that are never called. A handler is only called when its event is raised with exactly the types
/// of its parameters: a handler for <c>(long, int)</c> isn't called for <c>(int, int)</c>, and nothing reports that at
/// run time.
/// </summary>
/// <remarks>
/// All raises end in <c>KxEvent.Exec</c>. If a method passes the event on that it receives as a parameter, the calls of
/// this method are checked, too. On this way, the event enum and the types of the arguments may change.
/// </remarks>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class EventHandlerTypes : Rule
{
    public const string ID = "KES006";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Event handlers have the right parameters",
        "This handler takes ({1}) and is never called for {0}, which comes with {2}",
        WellKnownDiagnosticTags.CompilationEnd);

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) => context.RegisterCompilationStartAction(OnCompilationStart);

    private static void OnCompilationStart(CompilationStartAnalysisContext context)
    {
        // Only the client's own project has enough raises to judge by; other projects mostly listen to events that the
        // client raises.
        if (context.Compilation.GetTypeByMetadataName("Kestrun.KxEvent") is not { } table ||
            !SymbolEqualityComparer.Default.Equals(table.ContainingAssembly, context.Compilation.Assembly))
            return;
        var calls = new ConcurrentBag<Call>();
        context.RegisterOperationAction(
            operation =>
            {
                if (Call.TryCreate((IInvocationOperation)operation.Operation, table) is { } call)
                    calls.Add(call);
            },
            OperationKind.Invocation);
        context.RegisterCompilationEndAction(end => Check(end, [.. calls]));
    }

    private static void Check(CompilationAnalysisContext context, Call[] calls)
    {
        var raises = new RaisedEvents(calls);
        foreach (Call call in calls)
        {
            if (call.HandlerTypes is not { } handler)
                continue;
            foreach (IFieldSymbol heard in call.Events)
                if (raises.IsEvent(heard) && !raises.GetArgumentTypes(heard).Contains(handler))
                    context.ReportDiagnostic(Diagnostic.Create(
                        mRule, call.Location, heard.Name, handler, JoinAlternatives(raises.GetArgumentTypes(heard))));
        }
    }

    private static string JoinAlternatives(IEnumerable<string> kinds) =>
        string.Join(" or ", kinds.OrderBy(kind => kind).Select(kind => $"({kind})").DefaultIfEmpty("nothing: nobody raises it"));

    /// <summary>
    /// A call whose first argument is the number of an event: it raises the event, registers a handler or passes the
    /// number on.
    /// </summary>
    private sealed class Call(IMethodSymbol target, IOperation number, Location location, bool isEventTableCall)
    {
        public IMethodSymbol Target { get; } = target.OriginalDefinition;
        public Location Location { get; } = location;

        /// <summary>True if the called method belongs to <c>KxEvent</c>, the table of all handlers.</summary>
        public bool IsEventTableCall { get; } = isEventTableCall;

        /// <summary>The types of all arguments after the event's number.</summary>
        public string ArgumentTypes { get; } = JoinTypes(target.Parameters.Skip(1));

        /// <summary>
        /// The parameter types of the handler that this call registers; null if the call raises an event.
        /// </summary>
        public string? HandlerTypes { get; } =
            target.Parameters[1].Type is INamedTypeSymbol { DelegateInvokeMethod: { } invoke } ? JoinTypes(invoke.Parameters) : null;

        /// <summary>The events that the code names as the first argument; empty if it passes on a parameter.</summary>
        public IFieldSymbol[] Events { get; } = FindEvents(number);

        /// <summary>
        /// The parameter that is passed on as the event's number; null if the number comes from elsewhere.
        /// </summary>
        public IParameterSymbol? PassedParameter { get; } = (number as IParameterReferenceOperation)?.Parameter;

        public static Call? TryCreate(IInvocationOperation call, INamedTypeSymbol table)
        {
            if (call.TargetMethod.Parameters.Length < 2 || call.Arguments[0].Parameter?.Ordinal != 0)
                return null;
            bool isEventTableCall = SymbolEqualityComparer.Default.Equals(call.TargetMethod.ContainingType, table);
            if (!isEventTableCall && call.TargetMethod.Parameters[0].Type.TypeKind != TypeKind.Enum)
                return null;
            IOperation number = call.Arguments[0].Value;
            while (number is IConversionOperation conversion)
                number = conversion.Operand;
            return new Call(call.TargetMethod, number, call.Syntax.GetLocation(), isEventTableCall);
        }

        public static string JoinTypes(IEnumerable<IParameterSymbol> parameters) =>
            string.Join(", ", parameters.Select(
                parameter => parameter.Type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat)));

        /// <summary>
        /// Returns the event constants in the first argument. For a local variable, these are all event constants in
        /// its method, because the variable has one of these values.
        /// </summary>
        private static IFieldSymbol[] FindEvents(IOperation number)
        {
            IOperation where = number;
            while (number is ILocalReferenceOperation && where.Parent is { } around)
                where = around;
            return
            [
                .. where.DescendantsAndSelf().OfType<IFieldReferenceOperation>().Select(named => named.Field)
                    .Where(field => SymbolEqualityComparer.Default.Equals(field.ContainingType, number.Type)),
            ];
        }
    }

    /// <summary>The types of arguments with which each event is raised.</summary>
    private sealed class RaisedEvents
    {
        private readonly ILookup<ISymbol?, Call> mForwardingCalls;
        private readonly HashSet<string> mEventEnums = [];
        private readonly Dictionary<string, HashSet<string>> mArgumentTypes = [];

        public RaisedEvents(Call[] calls)
        {
            mForwardingCalls = calls.Where(call => call.PassedParameter is not null)
                .ToLookup(call => (ISymbol?)call.PassedParameter!.ContainingSymbol, SymbolEqualityComparer.Default);
            foreach (Call call in calls)
                foreach (IFieldSymbol raised in call.Events)
                    AddRaise(call, raised.Type, raised.ConstantValue!, new(SymbolEqualityComparer.Default));
        }

        public bool IsEvent(IFieldSymbol field) => mEventEnums.Contains(field.Type.Name);

        public HashSet<string> GetArgumentTypes(IFieldSymbol field) =>
            mArgumentTypes.TryGetValue($"{field.Type.Name} {field.ConstantValue}", out HashSet<string>? kinds) ? kinds : [];

        /// <param name="passed">The methods that were followed already, because some of them call themselves.</param>
        private void AddRaise(Call raise, ITypeSymbol channel, object number, HashSet<ISymbol?> passed)
        {
            if (raise.HandlerTypes is not null)
                return;
            if (raise.IsEventTableCall)
            {
                AddArgumentTypes(channel, number, raise.ArgumentTypes);
                return;
            }
            channel = raise.Target.Parameters[0].Type;
            if (raise.Target.IsAbstract)
                AddArgumentTypes(channel, number, raise.ArgumentTypes);
            else if (passed.Add(raise.Target))
                foreach (Call next in mForwardingCalls[raise.Target])
                    AddRaise(next, channel, number, passed);
        }

        private void AddArgumentTypes(ITypeSymbol channel, object number, string kinds)
        {
            mEventEnums.Add(channel.Name);
            string key = $"{channel.Name} {number}";
            if (!mArgumentTypes.TryGetValue(key, out HashSet<string>? all))
                mArgumentTypes[key] = all = [];
            all.Add(kinds);
        }
    }
}
