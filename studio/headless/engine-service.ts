/*
 * Runs an HTTP server on the loopback address that takes one engine call per POST and answers in
 * JSON. A request passes the host and caller checks first, then its body is read and validated,
 * and then the call waits its turn in the queue that the starter of the service supplies. Whatever
 * throws on that path ends in one place, which turns it into a status and a body. Files that a
 * call made are written to the library, if the options name one, before the answer goes out.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { engineCall, workspaceOf } from './engine-calls'
import { CliError } from './lib/cli-error'
import { ContractValidationError, callRequestSchema, validate } from './lib/contract'
import type { Options } from './lib/engine-cli'
import { assertOwnHost, HttpError, setHttpTimeouts } from './lib/http-security'
import { sameToken } from './lib/same-token'
import { writeMadeFiles } from './lib/workspace'
import type { MadeFile } from './records'

export interface EngineService {
  url: string
  close(): Promise<void>
}

/** A project with its fonts. */
const MAX_BODY_BYTES = 256 * 1024 ** 2

/** Answers calls of the harness page for engines elsewhere on this machine, with the media of one library. */
export async function startEngineService({
  port = 0,
  token,
  options,
  enqueue,
}: {
  port?: number
  /** Asked of every caller: other users of the machine can reach the port. */
  token: string
  options: Options
  /** Keeps calls and commands from running at the same time. */
  enqueue<T>(task: () => Promise<T>): Promise<T>
}): Promise<EngineService> {
  const server = createServer(async (request, response) => {
    try {
      // Both checks need the headers alone, so a refused caller can't make the service buffer a
      // large body.
      assertOwnHost(request)
      assertOwnCaller(request, token)
      // Read and validated before queueing, so a slow upload or a malformed call doesn't hold up
      // the tasks behind it.
      const { method, input } = validate(callRequestSchema, await readBody(request))
      const result = await enqueue(() => engineCall(options, method, input))
      answer(response, 200, { ok: true, result: keepMadeFiles(options, result) })
    } catch (error) {
      answer(response, ...failureOf(error))
    }
  })
  setHttpTimeouts(server)
  await new Promise<void>((listening, failed) => {
    // A port that is taken emits `error` instead of throwing, so without this listener the start
    // would never settle.
    server.once('error', failed).listen(port, '127.0.0.1', listening)
  })
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((closed) => {
        // `close` alone waits for open connections, which keep-alive can hold for long; dropping
        // them lets the callback come soon, but also cuts off calls that still run.
        server.close(() => closed())
        server.closeAllConnections()
      }),
  }
}

/** Pages can't call it: their requests name an origin. */
function assertOwnCaller({ method, url, headers }: IncomingMessage, token: string): void {
  // Compared whole, so a query string after the path gives 404 too.
  if (url !== '/v1/call') throw new HttpError(404, 'NOT_FOUND', 'not found')
  if (method !== 'POST') throw new HttpError(405, 'METHOD_NOT_ALLOWED', 'method not allowed')
  if (headers.origin !== undefined)
    throw new HttpError(403, 'FOREIGN_ORIGIN', 'Pages may not call the engine')
  // Parameters are cut off first: `application/json; charset=utf-8` passes.
  if (headers['content-type']?.split(';')[0]?.trim() !== 'application/json') {
    throw new HttpError(415, 'UNSUPPORTED_TYPE', 'The engine takes application/json')
  }
  if (!sameToken(headers.authorization, `Bearer ${token}`)) {
    throw new HttpError(401, 'UNAUTHORIZED', 'Set QUOBRIX_SERVICE_TOKEN to the token of this service')
  }
}

async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > MAX_BODY_BYTES) throw new HttpError(413, 'TOO_LARGE', 'The request is too large')
    chunks.push(chunk)
  }
  try {
    // Joined before decoding, because a character of several bytes may be split between two
    // chunks. An empty body fails to parse and gives 400.
    return JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw new HttpError(400, 'INVALID_JSON', 'The request is not valid JSON')
  }
}

/** The caller has no library to put them in. */
function keepMadeFiles(options: Options, result: object): object {
  const workspace = workspaceOf(options)
  const { files } = result as { files?: MadeFile[] }
  if (workspace === undefined || !Array.isArray(files)) return result
  return { ...result, files: writeMadeFiles(workspace, files) }
}

/**
 * A `CliError` is an answer of the engine, not a failure of the transport: it goes out with status
 * 200 and an outer `ok: true`, and the inner `ok: false` carries its code. Errors of no known
 * class give 500 with a fixed message, so their own text stays here.
 */
function failureOf(error: unknown): [status: number, body: object] {
  const { message } = error as Error
  if (error instanceof HttpError) {
    return [error.statusCode, { ok: false, error: { code: error.code, message } }]
  }
  if (error instanceof ContractValidationError) {
    return [400, { ok: false, error: { code: error.code, message, fields: error.fields } }]
  }
  if (error instanceof CliError) {
    const { code, details } = error
    return [200, { ok: true, result: { ok: false, code, message, ...(details as object | undefined) } }]
  }
  return [500, { ok: false, error: { message: 'The engine failed' } }]
}

function answer(response: ServerResponse, status: number, body: object): void {
  const text = JSON.stringify(body)
  // The length counts bytes, not characters: “é” is one character but two bytes, and a length too
  // short would cut the JSON off.
  const headers = { 'content-type': 'application/json', 'content-length': Buffer.byteLength(text) }
  response.writeHead(status, headers).end(text)
}
