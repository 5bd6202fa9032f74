import type { PlanBlueprint } from '@quobrix/agent-core/plan/build'
import type { GenerationParams } from '@quobrix/agent-core/plan/records'
import type { Reason } from '@quobrix/desktop-bridge/reason'
import type { MusicMood, MusicStyle } from '@/audio/records'
import type { CreationRequest } from '@/conversation/records'
import type { MediaKind } from '@/storage/library/media-types'

/** Kept with a project that home made, so that a setup which stopped goes on where it was. */
export interface CreationRecord {
  version: 1
  /** Null for a project that a quick tool made. */
  request: CreationRequest | null
  /** The source footage, once it is imported. */
  sourceAssetId: string | null
  /** The clips of that footage, once they are placed. */
  itemIds: string[]
  /** In the order in which home listed the files. */
  supportingAssetIds: string[]
  /** While the setup is under way: what a page that is loaded anew needs to go on. */
  kept?: KeptSetup
}

interface KeptSetup {
  /** The source first; the workspace remembers their handles by these ids. */
  files: { id: string; name: string }[]
  hasSource: boolean
  intakeId?: string
  tool: PendingQuickTool | null
}

interface NamedChoice {
  id: string
  name: string
}

/** What the agent must keep to, at most one of a kind. */
export interface RequestChips {
  /** Without `script: 'mine'` the agent writes what the presenter says. */
  avatar?: NamedChoice & { image?: string; script?: 'mine' }
  voice?: NamedChoice
  look?: NamedChoice
  series?: NamedChoice
  blueprint?: NamedChoice
  workflow?: NamedChoice
  /** Whole seconds. */
  length?: number
  /** A frame preset, or `original` for that of the footage. */
  frame?: string
  language?: { code: string; name: string }
}

export type ChipKind = keyof RequestChips

export interface ProjectFrame {
  width: number
  height: number
  fps: number
}

/** A file that a new project is made for. */
export interface CreationFootage {
  file: File
  mediaType: Extract<MediaKind, 'video' | 'audio'>
  projectSettings: ProjectFrame
  durationSeconds?: number
}

export interface FootageClip extends CreationFootage {
  handle: FileSystemFileHandle
}

export const QUICK_TOOLS = ['blank', 'captions', 'transcribe', 'voiceover', 'music', 'avatar'] as const

export type QuickTool = (typeof QUICK_TOOLS)[number]

/** What the form of a quick tool asks for. A `target` is the project to work in; without one it gets a new one. */
export type QuickToolRequest =
  | { tool: 'blank'; name: string; frame?: string; fps: number }
  | { tool: 'captions'; clip: FootageClip; look: string; language: { id: string } }
  | { tool: 'transcribe'; clip: FootageClip; language: { id: string } }
  | {
      tool: 'avatar'
      actor: string
      voice: NamedChoice
      script: string
      language: string
      resolution: '480p' | '720p'
      credits: number
      target?: string
    }
  | {
      tool: 'voiceover'
      voice: NamedChoice
      script: string
      language: string
      credits: number
      target?: string
    }
  | { tool: 'music'; name: string; style: MusicStyle; mood: MusicMood; seconds: number; target?: string }

/** What the editor still has to do for the project that it opens. */
export type PendingQuickTool =
  | { tool: 'captions'; language: string; look: string }
  | { tool: 'transcribe'; language: string }
  | {
      tool: 'avatar'
      actor: string
      voice: NamedChoice
      script: string
      language: string
      resolution: '480p' | '720p'
    }
  | { tool: 'voiceover'; voice: NamedChoice; script: string; language: string }
  | { tool: 'music'; style: MusicStyle; mood: MusicMood; seconds: number }

/** A way to begin that the workspace keeps, or that the studio brings along. */
export interface Blueprint {
  id: string
  name: string
  /** What it is for, in a line. */
  description?: string
  request: CreationRequest | null
  plan?: PlanBlueprint
  canvas: ProjectFrame
  /** Milliseconds since 1970. */
  at: number
  source: 'project' | 'studio'
}

/** Work that goes on while its project is closed. */
export interface BackgroundTask {
  /** Of a paid request: its operation id. */
  key: string
  kind: string
  title: string
  projectId: string | null
  status: 'active' | 'completed' | 'failed' | 'cancelled'
  startedAt: number
  updatedAt: number
  finishedAt?: number
  /** Its result is in the project. */
  delivered: boolean
  data: Record<string, unknown>
  detail?: string
  error?: Reason
}

/** Where the result of a task lands. */
export interface TaskPlacement {
  compositionId: string
  /** Null asks for a new track. */
  trackId: string | null
  kind: 'video' | 'image' | 'audio'
  fromFrame: number
  durationInFrames: number
  label: string
  tool: string
}

export interface MediaGenerationRequest {
  mode: 'image' | 'video' | 'audio' | 'voice'
  modelId?: string
  prompt?: string
  params?: GenerationParams
  attachments: { input: string; mediaId: string }[]
}

/** A fault of a scene script, at a JSON pointer into the plan that it made. */
export interface PlanIssue {
  pointer: string
  message: string
  code?: string
}
