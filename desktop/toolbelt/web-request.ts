/*
 * Sends a GET or HEAD to a link and follows redirects itself, so that the refusal check and the
 * address rule apply anew to each hop. `requestWeb` loops over `send`, which opens one connection
 * and settles when the headers arrive; the body is left for the caller to read.
 */
import { request as httpRequest, type IncomingMessage } from 'node:http'
import { request as httpsRequest } from 'node:https'
import { FetchRefusal, ToolbeltError } from './errors'
import { refusalFor } from './link-refusals'
import { type AddressRule, checkedConnection } from './public-addresses'

export interface WebAnswer {
  /** After redirects. */
  url: string
  /** Its status, its headers and, to be read, its body. */
  message: IncomingMessage
}

const MAX_REDIRECTS = 10
const SILENCE_MS = 60_000
/** Some sites turn away who doesn't say. */
const USER_AGENT = 'QuobrixStudio'

/** Asks for a link from outside. Each redirect is judged as the link was. */
export async function requestWeb(
  link: string,
  { method, signal, isAllowed }: { method: 'GET' | 'HEAD'; signal?: AbortSignal; isAllowed: AddressRule },
): Promise<WebAnswer> {
  let url = link
  // The link and ten redirects make eleven requests at most.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const refusal = refusalFor(url)
    if (refusal) throw new FetchRefusal(refusal)
    const message = await send(new URL(url), method, isAllowed, signal)
    const { statusCode = 0, headers } = message
    // A 3xx answer without a Location, such as 304, is returned as it is.
    const next = statusCode >= 300 && statusCode < 400 ? headers.location : undefined
    if (next === undefined) return { url, message }
    message.destroy()
    // A relative Location is resolved against the current address; one that can't be parsed goes
    // to the refusal check unchanged.
    url = URL.parse(next, url)?.href ?? next
  }
  throw new ToolbeltError(`${link} leads from one address to the next without an end.`)
}

function send(
  url: URL,
  method: string,
  isAllowed: AddressRule,
  signal?: AbortSignal,
): Promise<IncomingMessage> {
  return new Promise((answered, failed) => {
    const { protocol, hostname, port, pathname, search } = url
    const request = (protocol === 'https:' ? httpsRequest : httpRequest)({
      ...checkedConnection(hostname, isAllowed),
      port,
      path: `${pathname}${search}`,
      method,
      signal,
      agent: false,
      headers: { Accept: '*/*', 'User-Agent': USER_AGENT },
    })
    let answer: IncomingMessage | undefined
    // Counts silence, not total time. Once there is an answer, the error has to reach whoever
    // reads its body, because the promise has settled.
    request.setTimeout(SILENCE_MS, () => {
      const silence = new ToolbeltError(`${hostname} stopped answering.`)
      ;(answer ?? request).destroy(silence)
    })
    request.on('response', (message) => {
      answer = message
      answered(message)
    })
    request.on('error', failed).end()
  })
}
