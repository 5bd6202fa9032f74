/*
 * Drives the MCP server through a real client over linked in-memory transports, with a fake host
 * in place of an editor. One client and one server serve all the tests and are connected anew for
 * each. The table checks the text and the error flag of single calls; the tests after it cover a
 * host that throws, and progress and cancellation of a call that is held back inside runFor.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ToolReceipt } from '../records'
import type { CommandLineHost } from './host'
import { createCommandMcpServer } from './mcp-server'

const client = new Client({ name: 'test', version: '1' })

const host: CommandLineHost = {
  // The tool name picks the outcome: save_project throws, seek_to is denied and the others are a
  // no-op, which counts as success. The receipt is partial, hence the cast.
  call: async (tool) => {
    if (tool === 'save_project') throw new Error('The disk is full.')
    const status = tool === 'seek_to' ? 'denied' : 'no-op'
    const receipt = { tool, status, summary: '', revision: 1, changedItemIds: [] } as unknown as ToolReceipt
    return { receipt }
  },
  readFile: async () => '',
  docs: (topic) => `About ${topic}`,
}
/**
 * Runs the work straight away unless a test replaces it for one call.
 */
const runFor = vi.fn<NonNullable<Parameters<typeof createCommandMcpServer>[1]>>((_, work) => work())
const server = createCommandMcpServer(host, runFor)

beforeEach(async () => {
  const [here, there] = InMemoryTransport.createLinkedPair()
  // The client's connect waits for the handshake to be answered, so the server has to be connected
  // first.
  await server.connect(there)
  await client.connect(here)
})

afterEach(() => client.close())

async function call(name: string, args?: Record<string, unknown>) {
  const { content, isError } = await client.callTool({ name, arguments: args })
  return { isError, text: (content as { text: string }[])[0]!.text }
}

it('offers search and execute', async () => {
  // The version is the catalogue's with “.0” added, so this line changes together with
  // CATALOG_VERSION.
  expect(client.getServerVersion()).toMatchObject({ name: 'quobrix', version: '2.41.0' })
  const { tools } = await client.listTools()
  expect(tools.map(({ name }) => name)).toEqual(['search', 'execute'])
})

// Each row holds the tool, its arguments, the expected error flag and a pattern for the text.
// Several rows sit just past a limit: 13 results where 12 are allowed, 25 steps where 24 are, and
// a name of 60 letters that is cut to 40. A query that is a command's full name also brings its
// arguments.
it.each<[string, Record<string, unknown> | undefined, boolean, RegExp]>([
  ['search', { query: 'trim clip', limit: 1 }, false, /^quobrix clip trim/],
  [
    'search',
    { query: 'clip trim', limit: 1 },
    false,
    /^quobrix clip trim[\s\S]+\n {2}itemId <text> \(required\)/,
  ],
  ['execute', { command: 'clip trim --help' }, false, /\n {2}frames <int> \(required/],
  ['execute', { command: 'docs sdk' }, false, /^About sdk$/],
  ['execute', { command: 'help clip' }, false, /^quobrix clip: [\s\S]+\nquobrix clip trim/],
  ['search', { query: 'xyzzy' }, false, /^Nothing matches "xyzzy"/],
  ['search', { query: 'clip', limit: 13 }, true, /^search takes {"query": "what to do"}\.$/],
  ['search', undefined, true, /^search takes/],
  ['execute', { command: 'project info' }, false, /^{"ok":true,/],
  ['execute', { steps: [{ command: 'project info' }] }, false, /^\[/],
  ['execute', { command: 'project seek', args: { frame: 1 } }, true, /"status":"denied"/],
  ['execute', { command: 'undo', steps: [] }, true, /^execute takes {"command"/],
  ['execute', { steps: Array(25).fill({ command: 'undo' }) }, true, /^execute takes/],
  ['x'.repeat(60), {}, true, /^No tool "x{40}": the tools are search and execute\.$/],
])('%s answers %j', async (name, args, isError, text) => {
  const answer = await call(name, args)
  expect(answer.isError).toBe(isError)
  expect(answer.text).toMatch(text)
})

it('answers an error of the host and goes on', async () => {
  expect(await call('execute', { command: 'project save' })).toEqual({
    isError: true,
    text: 'The disk is full.',
  })
  // The same connection must still answer after the error.
  expect((await call('execute', { command: 'project info' })).isError).toBe(false)
})

it('tells a waiting client how far its call is, and the call when the client gives up', async () => {
  const given = new AbortController()
  // Giving up inside the progress callback makes sure that a notice has arrived before the abort.
  const onprogress = vi.fn(() => given.abort())
  let stop = () => {}
  const stopped = new Promise<void>((resolve) => {
    stop = resolve
  })
  // Holds the work until the server side sees the abort. If the signal did not get through, the
  // test would hang here and time out.
  runFor.mockImplementationOnce(async ({ signal, tell }, work) => {
    signal.addEventListener('abort', stop)
    tell('12 % rendered')
    await stopped
    return work()
  })
  const params = { name: 'execute', arguments: { command: 'project info' } }
  // Passing onprogress makes the client send a progress token, without which the server sends no
  // notices.
  await expect(client.callTool(params, undefined, { signal: given.signal, onprogress })).rejects.toThrow()
  await stopped
  // The notice is sent at once by tell, not by the timer, so its count is 1.
  expect(onprogress).toHaveBeenCalledWith({ progress: 1, message: '12 % rendered' })
})
