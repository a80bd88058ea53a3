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
        "This handler takes ({1}) and is never called for {0}, which is {2}",
        WellKnownDiagnosticTags.CompilationEnd);

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) => context.RegisterCompilationStartAction(OnCompilationStart);

    private static void OnCompilationStart(CompilationStartAnalysisContext context)
    {
        // Only the client's own project has enough raises to judge by; other projects mostly listen to events that the
        // client raises.
        INamedTypeSymbol? table = context.Compilation.GetTypeByMetadataName("Kestrun.KxEvent");
        if (table is null || !SymbolEqualityComparer.Default.Equals(table.ContainingAssembly, context.Compilation.Assembly))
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
            if (call.HandlerTypes is null)
                continue;
            foreach (IFieldSymbol handledEvent in call.Events)
            {
                HashSet<string> argumentTypes = raises.GetArgumentTypes(handledEvent);
                if (raises.IsEvent(handledEvent) && !argumentTypes.Contains(call.HandlerTypes))
                    context.ReportDiagnostic(Diagnostic.Create(
                        mRule, call.Location, handledEvent.Name, call.HandlerTypes, DescribeRaises(argumentTypes)));
            }
        }
    }

    private static string DescribeRaises(HashSet<string> argumentTypes) => argumentTypes.Count == 0
        ? "never raised"
        : $"raised with {string.Join(" or ", argumentTypes.OrderBy(types => types).Select(types => $"({types})"))}";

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
            IOperation searchedCode = number;
            if (number is ILocalReferenceOperation)
            {
                while (searchedCode.Parent is not null)
                    searchedCode = searchedCode.Parent;
            }
            return
            [
                .. searchedCode.DescendantsAndSelf().OfType<IFieldReferenceOperation>().Select(reference => reference.Field)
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
                foreach (IFieldSymbol raisedEvent in call.Events)
                    AddRaise(call, raisedEvent.Type, raisedEvent.ConstantValue!, new(SymbolEqualityComparer.Default));
        }

        public bool IsEvent(IFieldSymbol field) => mEventEnums.Contains(field.Type.Name);

        public HashSet<string> GetArgumentTypes(IFieldSymbol field) =>
            mArgumentTypes.TryGetValue(GetKey(field.Type, field.ConstantValue), out HashSet<string>? types) ? types : [];

        private static string GetKey(ITypeSymbol eventEnum, object? number) => $"{eventEnum.Name} {number}";

        /// <summary>
        /// Adds the types of a call's arguments. If the called method passes the event on, follows it to the calls that
        /// raise the event.
        /// </summary>
        /// <param name="followed">The methods that were followed already, because some of them call themselves.</param>
        private void AddRaise(Call raise, ITypeSymbol eventEnum, object number, HashSet<ISymbol?> followed)
        {
            if (raise.HandlerTypes is not null)
                return;
            if (raise.IsEventTableCall)
            {
                AddArgumentTypes(eventEnum, number, raise.ArgumentTypes);
                return;
            }

            // The method may take another enum, to which the caller has converted the event.
            eventEnum = raise.Target.Parameters[0].Type;
            if (raise.Target.IsAbstract)
            {
                AddArgumentTypes(eventEnum, number, raise.ArgumentTypes);
                return;
            }
            bool isNew = followed.Add(raise.Target);
            if (!isNew)
                return;
            foreach (Call next in mForwardingCalls[raise.Target])
                AddRaise(next, eventEnum, number, followed);
        }

        private void AddArgumentTypes(ITypeSymbol eventEnum, object number, string types)
        {
            mEventEnums.Add(eventEnum.Name);
            string key = GetKey(eventEnum, number);
            if (!mArgumentTypes.TryGetValue(key, out HashSet<string>? alternatives))
            {
                alternatives = [];
                mArgumentTypes[key] = alternatives;
            }
            alternatives.Add(types);
        }
    }
}
