import { lookup } from 'node:dns'
import { BlockList, isIP, type LookupFunction } from 'node:net'
import { FetchRefusal } from './errors'

/** Whether a link from outside may lead to the IP address. */
export type AddressRule = (address: string) => boolean

/** This computer, its network, and what only a provider's own network reaches. */
const PRIVATE_IPV4 = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const
const PRIVATE_IPV6 = [
  ['::', 127],
  ['fc00::', 7],
  ['fe80::', 10],
  ['fec0::', 10],
] as const
/** Under which networks without IPv4 reach its addresses. */
const TRANSLATED_IPV4 = '64:ff9b::'

const privateAddresses = new BlockList()
for (const [network, bits] of PRIVATE_IPV4) {
  privateAddresses.addSubnet(network, bits, 'ipv4')
  privateAddresses.addSubnet(`${TRANSLATED_IPV4}${network}`, 96 + bits, 'ipv6')
}
for (const [network, bits] of PRIVATE_IPV6) privateAddresses.addSubnet(network, bits, 'ipv6')

export function isPublicAddress(address: string): boolean {
  const family = isIP(address)
  return family !== 0 && !privateAddresses.check(address, family === 6 ? 'ipv6' : 'ipv4')
}

/**
 * Where to connect to for a host. The answers of the name service are checked as the connection takes them, so that a
 * name can't lead elsewhere the second time it is asked for.
 */
export function checkedConnection(
  hostname: string,
  isAllowed: AddressRule,
): { host: string; lookup: LookupFunction } {
  const host = hostname.replace(/^\[|\]$/g, '')
  // No name is looked up for an address.
  if (isIP(host) && !isAllowed(host)) throw privateAddressRefusal(host)
  return {
    host,
    lookup(name, options, found) {
      lookup(name, { ...options, all: true }, (error, addresses) => {
        if (error) return found(error, '')
        const allowed = addresses.filter(({ address }) => isAllowed(address))
        const [first] = allowed
        if (!first) return found(privateAddressRefusal(name), '')
        if (options.all) found(null, allowed)
        else found(null, first.address, first.family)
      })
    },
  }
}

function privateAddressRefusal(host: string): FetchRefusal {
  return new FetchRefusal(
    `${host} is an address of this computer or its network, so Quobrix does not open it.`,
  )
}
