using System.Net.Sockets;

namespace Kestrun;

/// <summary>
/// Reads the address family from the server's address: "&amp;&amp;ipv6" after an address marks it as IPv6.
/// </summary>
public static class CompatibilityIP
{
    private const string SEPARATOR = "&&";
    private const string IPV4 = "ipv4";
    private const string IPV6 = "ipv6";

    public static string GetIPv6(string host, string port) => host + SEPARATOR + IPV4;

    public static void GetIpType(
        string serverIp, string serverPort, out string newServerIp, out AddressFamily newServerAddressFamily)
    {
        newServerIp = serverIp;
        newServerAddressFamily = AddressFamily.InterNetwork;
        if (GetIPv6(serverIp, serverPort).Split(SEPARATOR) is not [var address, IPV6, ..])
            return;
        newServerIp = address;
        newServerAddressFamily = AddressFamily.InterNetworkV6;
    }
}
