import type { AgentAttention, AgentHostEvent, AgentHostRequest, AgentHostResult } from './agent-host-protocol'
import type { CloseAnswer, DesktopBridge } from './bridge'
import type { NativeStorageRequest } from './native-storage'
import type { ToolbeltJobAnswer, ToolbeltJobRequest } from './toolbelt'
import type { UpdateCommand, UpdateState } from './updates'

/** Where the page connects to the host; the query holds the ticket of its document. */
export const BRIDGE_PATH = '/__quobrix-desktop/bridge'

/** What the page asks of the host. One that the host doesn't answer is a member that the bridge lacks. */
export interface BridgeCalls {
  storage(request: NativeStorageRequest): Promise<unknown>
  agents(request: AgentHostRequest): Promise<AgentHostResult>
  agentRunLog: NonNullable<DesktopBridge['agentRunLog']>
  agentAttention(attention: AgentAttention): void
  updates(command: UpdateCommand): Promise<UpdateState>
  appMenu: NonNullable<DesktopBridge['appMenu']>
  toolbelt(request: ToolbeltJobRequest): Promise<ToolbeltJobAnswer>
  rasterizeDocument: NonNullable<DesktopBridge['rasterizeDocument']>
  answerClose(answer: CloseAnswer): void
  announceReady(): void
  /** Asks the person. */
  allowMicrophone(): Promise<boolean>
}

/** What the host tells the page. */
export interface BridgeEvents {
  agentEvent: AgentHostEvent
  updateState: UpdateState
  beforeClose: string
}

/** A call has an id, and so has its one answer. */
export interface BridgeMessage {
  id?: number
  /** Of the call or event; an answer is "done" or "failed". */
  name: string
  content?: unknown
}

/** Binary data follows the rest of the message, which tells the field that it belongs in. */
interface Head extends BridgeMessage {
  binary?: { field: string | null }
}

const LENGTH_BYTES = 4

export function encodeMessage(message: BridgeMessage): string | Uint8Array<ArrayBuffer> {
  const { content } = message
  if (content instanceof Uint8Array)
    return withBinary({ ...message, content: null, binary: { field: null } }, content)
  if (typeof content !== 'object' || content === null) return JSON.stringify(message)
  const [field, data] = Object.entries(content).find(([, value]) => value instanceof Uint8Array) ?? []
  if (field === undefined) return JSON.stringify(message)
  return withBinary({ ...message, content: { ...content, [field]: null }, binary: { field } }, data)
}

export function decodeMessage(data: string | ArrayBuffer): BridgeMessage {
  if (typeof data === 'string') return JSON.parse(data)
  const length = new DataView(data).getUint32(0)
  const text = new TextDecoder().decode(new Uint8Array(data, LENGTH_BYTES, length))
  const { binary, ...message }: Head = JSON.parse(text)
  const bytes = new Uint8Array(data, LENGTH_BYTES + length)
  if (!binary) return message
  const content = binary.field === null ? bytes : { ...(message.content as object), [binary.field]: bytes }
  return { ...message, content }
}

function withBinary(head: Head, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const text = new TextEncoder().encode(JSON.stringify(head))
  const message = new Uint8Array(LENGTH_BYTES + text.length + data.length)
  new DataView(message.buffer).setUint32(0, text.length)
  message.set(text, LENGTH_BYTES)
  message.set(data, LENGTH_BYTES + text.length)
  return message
}
