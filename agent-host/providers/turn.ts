import type { UsageReport } from '../usage-totals'
import type { ProviderEvent, RunContext } from './contract'
import { workingStatus } from './contract'

/** What a provider's library tells of a turn. */
export type TurnMessage =
  | ProviderEvent
  /** The id under which the session can be taken up again. */
  | { type: 'session'; id: string }
  | { type: 'usage'; usage: UsageReport }
  | { type: 'end'; error?: unknown }

/** A thought begins with its headline, mostly in bold. */
export function headlineOf(thought: string): string | undefined {
  return thought.replaceAll('**', '').trim().split('\n')[0]?.slice(0, 200).trim() || undefined
}

/** One turn of a run, from its prompt to its end. */
export class ProviderTurn {
  readonly ended: Promise<void>
  readonly #startedAt = performance.now()
  #hasOutput = false
  #finish = () => {}
  #fail: (error: unknown) => void = () => {}

  constructor(readonly run: RunContext) {
    this.ended = new Promise((resolve, reject) => {
      this.#finish = resolve
      this.#fail = reject
    })
    this.ended.catch(() => {})
  }

  show(message: TurnMessage): void {
    if (message.type === 'session') return
    if (message.type === 'usage') this.run.addUsage(message.usage)
    else if (message.type === 'end') {
      if (message.error) this.fail(message.error)
      else this.finish()
    } else {
      if (!this.#hasOutput && (message.type === 'text' || message.type === 'runtime')) {
        this.#hasOutput = true
        this.noteTime('first-output')
      }
      this.run.emit(message)
    }
  }

  /** The provider is there, and the prompt is on its way. */
  begin(label: string): void {
    const { modelId, reasoningEffort } = this.run.request
    this.noteTime('connected')
    this.run.emit({ type: 'model', model: modelId ?? null, effort: reasoningEffort ?? null })
    this.run.emit(workingStatus(label, 'waiting'))
  }

  noteTime(stage: 'connected' | 'submitted' | 'first-output' | 'completed'): void {
    this.run.emit({ type: 'timing', stage, elapsedMs: performance.now() - this.#startedAt })
  }

  finish(): void {
    this.noteTime('completed')
    this.#finish()
  }

  fail(error: unknown): void {
    this.#fail(error)
  }
}
