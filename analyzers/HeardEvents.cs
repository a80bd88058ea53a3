using System.Collections.Concurrent;
using System.Collections.Immutable;
using Microsoft.CodeAnalysis;
using Microsoft.CodeAnalysis.Diagnostics;
using Microsoft.CodeAnalysis.Operations;

namespace Analyzers;

/// <summary>
/// Finds who listens to an event in vain. A handler hears only raises with just its kinds of arguments: one for
/// <c>(long, int)</c> never hears <c>(int, int)</c>, and nothing tells of it while the client runs.
/// </summary>
/// <remarks>
/// All raises end in <c>KxEvent.Exec</c>. Methods that hand their own event on are followed there, since on the way it
/// may change its channel and the kinds of its arguments.
/// </remarks>
[DiagnosticAnalyzer(LanguageNames.CSharp)]
public sealed class HeardEvents : Rule
{
    public const string ID = "KES006";

    private static readonly DiagnosticDescriptor mRule = Describe(
        ID,
        "Events reach those who listen",
        "This handler takes ({1}) and never hears {0}, which comes with {2}",
        WellKnownDiagnosticTags.CompilationEnd);

    public override ImmutableArray<DiagnosticDescriptor> SupportedDiagnostics { get; } = [mRule];

    protected override void Register(AnalysisContext context) => context.RegisterCompilationStartAction(Begin);

    private static void Begin(CompilationStartAnalysisContext context)
    {
        // Others raise few events themselves, so what they hear can't be judged by their own code.
        if (context.Compilation.GetTypeByMetadataName("Kestrun.KxEvent") is not { } table ||
            !SymbolEqualityComparer.Default.Equals(table.ContainingAssembly, context.Compilation.Assembly))
            return;
        var calls = new ConcurrentBag<Call>();
        context.RegisterOperationAction(
            operation =>
            {
                if (Call.Read((IInvocationOperation)operation.Operation, table) is { } call)
                    calls.Add(call);
            },
            OperationKind.Invocation);
        context.RegisterCompilationEndAction(end => Check(end, [.. calls]));
    }

    private static void Check(CompilationAnalysisContext context, Call[] calls)
    {
        var raises = new Raises(calls);
        foreach (Call call in calls)
        {
            if (call.Handler is not { } handler)
                continue;
            foreach (IFieldSymbol heard in call.Events)
                if (raises.IsEvent(heard) && !raises.KindsOf(heard).Contains(handler))
                    context.ReportDiagnostic(Diagnostic.Create(
                        mRule, call.Place, heard.Name, handler, Describe(raises.KindsOf(heard))));
        }
    }

    private static string Describe(IEnumerable<string> kinds) =>
        string.Join(" or ", kinds.OrderBy(kind => kind).Select(kind => $"({kind})").DefaultIfEmpty("nothing: nobody raises it"));

    /// <summary>A call whose first argument is an event's number.</summary>
    private sealed class Call(IMethodSymbol target, IOperation number, Location place, bool isLast)
    {
        public IMethodSymbol Target { get; } = target.OriginalDefinition;
        public Location Place { get; } = place;

        /// <summary>Whether it ends in the table of handlers.</summary>
        public bool IsLast { get; } = isLast;

        /// <summary>What comes with the event.</summary>
        public string Kinds { get; } = Name(target.Parameters.Skip(1));

        /// <summary>The kinds of arguments that a handler wants; null for a raise.</summary>
        public string? Handler { get; } =
            target.Parameters[1].Type is INamedTypeSymbol { DelegateInvokeMethod: { } invoke } ? Name(invoke.Parameters) : null;

        /// <summary>The events that the code names for it; none if it hands on what it was given.</summary>
        public IFieldSymbol[] Events { get; } = FindEvents(number);

        /// <summary>What it hands on.</summary>
        public IParameterSymbol? Given { get; } = (number as IParameterReferenceOperation)?.Parameter;

        public static Call? Read(IInvocationOperation call, INamedTypeSymbol table)
        {
            if (call.TargetMethod.Parameters.Length < 2 || call.Arguments[0].Parameter?.Ordinal != 0)
                return null;
            bool isLast = SymbolEqualityComparer.Default.Equals(call.TargetMethod.ContainingType, table);
            if (!isLast && call.TargetMethod.Parameters[0].Type.TypeKind != TypeKind.Enum)
                return null;
            IOperation number = call.Arguments[0].Value;
            while (number is IConversionOperation conversion)
                number = conversion.Operand;
            return new Call(call.TargetMethod, number, call.Syntax.GetLocation(), isLast);
        }

        public static string Name(IEnumerable<IParameterSymbol> parameters) =>
            string.Join(", ", parameters.Select(
                parameter => parameter.Type.ToDisplayString(SymbolDisplayFormat.FullyQualifiedFormat)));

        /// <summary>For a variable all that its method names: it is one of those.</summary>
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

    /// <summary>With which kinds of arguments each event is raised.</summary>
    private sealed class Raises
    {
        private readonly ILookup<ISymbol?, Call> mHandedOn;
        private readonly HashSet<string> mChannels = [];
        private readonly Dictionary<string, HashSet<string>> mKinds = [];

        public Raises(Call[] calls)
        {
            mHandedOn = calls.Where(call => call.Given is not null)
                .ToLookup(call => (ISymbol?)call.Given!.ContainingSymbol, SymbolEqualityComparer.Default);
            foreach (Call call in calls)
                foreach (IFieldSymbol raised in call.Events)
                    Add(call, raised.Type, raised.ConstantValue!, new(SymbolEqualityComparer.Default));
        }

        public bool IsEvent(IFieldSymbol field) => mChannels.Contains(field.Type.Name);

        public HashSet<string> KindsOf(IFieldSymbol field) =>
            mKinds.TryGetValue($"{field.Type.Name} {field.ConstantValue}", out HashSet<string>? kinds) ? kinds : [];

        /// <param name="passed">Where it came through already: some call themselves.</param>
        private void Add(Call raise, ITypeSymbol channel, object number, HashSet<ISymbol?> passed)
        {
            if (raise.Handler is not null)
                return;
            if (raise.IsLast)
            {
                Note(channel, number, raise.Kinds);
                return;
            }
            channel = raise.Target.Parameters[0].Type;
            if (raise.Target.IsAbstract)
                Note(channel, number, raise.Kinds);
            else if (passed.Add(raise.Target))
                foreach (Call next in mHandedOn[raise.Target])
                    Add(next, channel, number, passed);
        }

        private void Note(ITypeSymbol channel, object number, string kinds)
        {
            mChannels.Add(channel.Name);
            string key = $"{channel.Name} {number}";
            if (!mKinds.TryGetValue(key, out HashSet<string>? all))
                mKinds[key] = all = [];
            all.Add(kinds);
        }
    }
}
