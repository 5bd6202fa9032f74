import type { CommandLineResult } from '@quobrix/agent-core/commands/host'
import type { PlanPrices } from '@quobrix/agent-core/plan/figures'
import type { ToolbeltJobAnswer, ToolbeltJobRequest } from '@quobrix/desktop-bridge/toolbelt'
import { useSharedBrowser } from '@/headless/lib/page-session'
import { SKILL_PACK } from '@/headless/paths'
import type { Browser } from '@/headless/records'

/** A browser that outlives the commands. */
export interface WarmBrowser {
  /** Starts it when it doesn't run. */
  acquire(): Promise<Browser>
  close(): Promise<void>
}

type WithoutFolder<Request> = Request extends { out: unknown }
  ? Omit<Request, 'key' | 'session' | 'out'>
  : never

/** The desktop app's outside tools. */
export interface HeadlessToolbelt {
  /** Answers the words after `toolbelt`. */
  command(words: string[]): Promise<CommandLineResult>
  perform(request: WithoutFolder<ToolbeltJobRequest>, folder: string): Promise<ToolbeltJobAnswer>
  /** Makes a video of numbered pictures; the pattern is ffmpeg's. */
  encodeFrames(pattern: string, fps: number, file: string): Promise<void>
}

export interface HeadlessSettings {
  /** The engine runs in this process, not as a program of its own. */
  inProcess: boolean
  /** Holds the guides. */
  skillPack: string
  toolbelt?: HeadlessToolbelt
  /** What the hosted services charge for the parts of a plan; without them nothing costs credits. */
  prices: PlanPrices
}

export const settings: HeadlessSettings = {
  inProcess: false,
  skillPack: SKILL_PACK,
  prices: {
    tts: { minimum: 0, perCharacter: 0 },
    avatar: { '480p': { perSecond: 0 }, '720p': { perSecond: 0 } },
  },
}

export function configureHeadless(changes: Partial<HeadlessSettings>): void {
  const given = Object.entries(changes).filter(([, value]) => value !== undefined)
  Object.assign(settings, Object.fromEntries(given))
}

/** From now on the engine runs in this process, on that browser. */
export function useWarmEngine(acquire: WarmBrowser['acquire']): void {
  settings.inProcess = true
  useSharedBrowser(acquire)
}
