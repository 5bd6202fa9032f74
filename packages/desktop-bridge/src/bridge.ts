import type { AgentAttention, AgentHostEvent, AgentHostRequest, AgentHostResult } from './agent-host-protocol'
import type { AppCommand, AppMenuState } from './app-menu'
import type { NativeStorageRequest } from './native-storage'
import type { ToolbeltJobAnswer, ToolbeltJobRequest } from './toolbelt'
import type { UpdateCommand, UpdateState } from './updates'

/** A same-origin path that the host serves; what follows it, from `/api/` on, goes to the hosted service. */
export const API_PROXY_PREFIX = '/__quobrix-desktop/service'

/** Takes the sign-in of the web page that an app under development serves itself. */
export const LOCAL_SIGN_IN_PATH = '/__quobrix-desktop/auth'

/** Of a document that the host draws: its file, and each side of the picture in pixels. */
export const DOCUMENT_LIMITS = { bytes: 128 * 1024 ** 2, side: 8192 }

/** The window's way to the desktop host. An absent member means that the feature is not there. */
export interface DesktopBridge {
  storage(request: NativeStorageRequest): Promise<unknown>
  agents?(request: AgentHostRequest): Promise<AgentHostResult>
  onAgentEvent?(listener: (event: AgentHostEvent) => void): () => void
  /** What the agent host wrote down of a run, and when it ended in milliseconds; null when no log is kept. */
  agentRunLog?(runId: string): Promise<{ text: string; endedAt: number } | null>
  agentAttention?(attention: AgentAttention): void
  updates?: {
    send(command: UpdateCommand): Promise<UpdateState>
    onState(listener: (state: UpdateState) => void): () => void
  }
  /** Answers once the person has finished with the command; `state` does nothing else. */
  appMenu?(command: AppCommand | 'state'): Promise<AppMenuState>
  toolbelt?(request: ToolbeltJobRequest): Promise<ToolbeltJobAnswer>
  /** Apple Vision, only in the Mac app. */
  vision?: {
    startJob(job: VisionJobRequest): Promise<VisionJobStatus>
    jobStatus(key: string): Promise<VisionJobStatus>
    cancelJob(key: string): Promise<void>
  }
  /** The first page of a PDF or Illustrator file as a PNG file. */
  rasterizeDocument?(request: { bytes: Uint8Array; width: number; height: number }): Promise<Uint8Array>
  onBeforeClose(listener: (requestId: string) => void): () => void
  answerClose(answer: CloseAnswer): void
  /** This document answers close requests from now on. */
  announceReady(): void
}

export interface CloseAnswer {
  requestId: string
  status: 'saving' | 'ready' | 'error'
}

interface VisionJobRequest {
  mediaId: string
  key: string
  job: { op: string }
}

export interface VisionJobStatus {
  state: 'running' | 'done' | 'failed'
  error?: string
}

/** `build-info.json` of the desktop app. */
export interface BuildInfo {
  environment: string
  apiOrigin: string
  studioOrigin: string
  marketingOrigin: string
  authRealm: string
  /** The URL scheme of sign-in links. */
  authProtocol: string
  rendererDevOrigin: string | null
  updateOrigin: string
  /** Of the key that releases are signed with, as PEM. */
  updateKey: string
  copyright: string
  profileName: string
}
