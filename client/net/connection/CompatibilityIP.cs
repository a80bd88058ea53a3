using System.Net.Sockets;

namespace Kestrun;

/// <summary>
/// Chooses the address family by the host text: an address followed by "&amp;&amp;ipv6" is one of IPv6.
/// </summary>
public static class CompatibilityIP
{
    private const string MARK = "&&";
    private const string IPV4 = "ipv4";
    private const string IPV6 = "ipv6";

    public static string GetIPv6(string host, string port) => host + MARK + IPV4;

    public static void GetIpType(
        string serverIp, string serverPort, out string newServerIp, out AddressFamily newServerAddressFamily)
    {
        newServerIp = serverIp;
        newServerAddressFamily = AddressFamily.InterNetwork;
        if (GetIPv6(serverIp, serverPort).Split(MARK) is not [var address, IPV6, ..])
            return;
        newServerIp = address;
        newServerAddressFamily = AddressFamily.InterNetworkV6;
    }
}
