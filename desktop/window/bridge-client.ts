import type { DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import {
  BRIDGE_PATH,
  type BridgeCalls,
  type BridgeEvents,
  decodeMessage,
  encodeMessage,
} from '@quobrix/desktop-bridge/bridge-message'
import type { NativeStorageFailure } from '@quobrix/desktop-bridge/native-storage'

/**
 * The first script of the studio's page in the desktop window: it gives the page its bridge to the host. Its own
 * address tells what the host offers, and holds the ticket of the document.
 */
const { searchParams } = new URL(import.meta.url)
const offered = new Set(searchParams.get('calls')?.split(','))

const GONE = Object.assign(
  new DOMException('The desktop app is no longer responding.', 'InvalidStateError'),
  { key: 'errors.hostGone' },
)

interface Waiting {
  resolve(value: unknown): void
  reject(error: DOMException): void
}

const waiting = new Map<number, Waiting>()
const listeners = new Map<string, Set<(detail: unknown) => void>>()
let lastId = 0

const socket = new WebSocket(`${BRIDGE_PATH}?ticket=${searchParams.get('ticket')}`)
socket.binaryType = 'arraybuffer'
const isOpen = new Promise<void>((open) => socket.addEventListener('open', () => open(), { once: true }))
socket.addEventListener('close', () => {
  for (const { reject } of waiting.values()) reject(GONE)
  waiting.clear()
})
socket.addEventListener('message', ({ data }) => {
  const { id, name, content } = decodeMessage(data)
  if (id === undefined) {
    for (const listener of listeners.get(name) ?? []) listener(content)
    return
  }
  const asked = waiting.get(id)
  waiting.delete(id)
  if (name === 'done') return asked?.resolve(content)
  const { message: english, name: kind, ...text } = content as NativeStorageFailure
  asked?.reject(Object.assign(new DOMException(english, kind), text))
})

function call<Name extends keyof BridgeCalls>(
  name: Name,
  ...[content]: Parameters<BridgeCalls[Name]>
): Promise<Awaited<ReturnType<BridgeCalls[Name]>>> {
  return new Promise((resolve, reject) => {
    if (socket.readyState > WebSocket.OPEN) return reject(GONE)
    const id = ++lastId
    waiting.set(id, { resolve: resolve as Waiting['resolve'], reject })
    const message = encodeMessage({ id, name, content })
    if (socket.readyState === WebSocket.OPEN) socket.send(message)
    else void isOpen.then(() => socket.send(message))
  })
}

function on<Name extends keyof BridgeEvents>(
  name: Name,
  listener: (detail: BridgeEvents[Name]) => void,
): () => void {
  const all = listeners.get(name) ?? new Set()
  listeners.set(name, all.add(listener as (detail: unknown) => void))
  return () => void all.delete(listener as (detail: unknown) => void)
}

/** For what nobody waits for. */
function tell<Name extends keyof BridgeCalls>(name: Name, ...content: Parameters<BridgeCalls[Name]>): void {
  call(name, ...content).catch(() => {})
}

/** The members of the bridge that come with a call. */
const members: Partial<Record<keyof BridgeCalls, Partial<DesktopBridge>>> = {
  agents: {
    agents: (request) => call('agents', request),
    onAgentEvent: (listener) => on('agentEvent', listener),
  },
  agentRunLog: { agentRunLog: (runId) => call('agentRunLog', runId) },
  agentAttention: { agentAttention: (attention) => tell('agentAttention', attention) },
  updates: {
    updates: {
      send: (command) => call('updates', command),
      onState: (listener) => on('updateState', listener),
    },
  },
  appMenu: { appMenu: (command) => call('appMenu', command) },
  toolbelt: { toolbelt: (request) => call('toolbelt', request) },
  rasterizeDocument: { rasterizeDocument: (request) => call('rasterizeDocument', request) },
}

/** Asked of the page's savers as if the window closed. */
const RELOAD = 'reload'
const closeListeners = new Set<(requestId: string) => void>()
on('beforeClose', askSavers)

const bridge: DesktopBridge = {
  storage: (request) => call('storage', request),
  onBeforeClose(listener) {
    closeListeners.add(listener)
    return () => void closeListeners.delete(listener)
  },
  answerClose(answer) {
    if (answer.requestId !== RELOAD) tell('answerClose', answer)
    else if (answer.status === 'ready') location.reload()
  },
  announceReady: () => tell('announceReady'),
}
for (const [name, member] of Object.entries(members)) if (offered.has(name)) Object.assign(bridge, member)
globalThis.quobrixDesktop = bridge

function askSavers(requestId: string): void {
  for (const listener of closeListeners) listener(requestId)
}

// The browser would take this key for the person's wish to close the window.
addEventListener('keydown', (event) => {
  const isReload = event.key === 'F5' || ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'r')
  if (!isReload || event.defaultPrevented) return
  event.preventDefault()
  if (closeListeners.size > 0) askSavers(RELOAD)
  else location.reload()
})

const { mediaDevices } = navigator
const openMicrophone = mediaDevices.getUserMedia.bind(mediaDevices)
mediaDevices.getUserMedia = async (constraints) => {
  // Whatever else is asked for, the browser refuses.
  if (constraints?.audio && !constraints.video && !(await call('allowMicrophone'))) {
    throw new DOMException('Permission denied', 'NotAllowedError')
  }
  return openMicrophone(constraints)
}

// It has done its work, and is no part of the build that the page compares itself with.
Array.from(document.scripts)
  .find(({ src }) => src === import.meta.url)
  ?.remove()
