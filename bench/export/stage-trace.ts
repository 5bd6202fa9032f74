import { AudioSampleSource } from 'mediabunny'
import { exportPorts } from '@/media/export/ports'

type Stage = 'draw' | 'encode the picture' | 'mix' | 'encode the sound'
type Span = [start: number, end: number]

/**
 * Notes when each stage of the exports on this page is at work. Where software draws, all of them share the cores, so
 * that the whole can hardly be faster than their sum; that they run at the same time shows even there.
 */
export function traceStages() {
  const startedAt = performance.now()
  const spans = new Map<Stage, Span[]>()
  const begin = (stage: Stage) => {
    const span: Span = [performance.now(), Number.POSITIVE_INFINITY]
    spans.set(stage, [...(spans.get(stage) ?? []), span])
    return () => {
      span[1] = performance.now()
    }
  }
  async function during<Result>(stage: Stage, work: () => Promise<Result>): Promise<Result> {
    const end = begin(stage)
    return work().finally(end)
  }

  const { createCompositionRenderer, canvasAudio } = exportPorts
  exportPorts.createCompositionRenderer = async (...request) => {
    const renderer = await createCompositionRenderer(...request)
    const renderFrame = renderer.renderFrame.bind(renderer)
    renderer.renderFrame = (...request) => during('draw', () => renderFrame(...request))
    return renderer
  }
  exportPorts.canvasAudio = {
    ...canvasAudio,
    async *processAudioWindows(...request) {
      const windows = canvasAudio.processAudioWindows(...request)[Symbol.asyncIterator]()
      for (;;) {
        const { done, value } = await during('mix', () => windows.next())
        if (done) return
        yield value
      }
    },
  }
  const { add } = AudioSampleSource.prototype
  AudioSampleSource.prototype.add = function (sample) {
    return during('encode the sound', () => add.call(this, sample))
  }
  const { VideoEncoder } = globalThis
  globalThis.VideoEncoder = class extends VideoEncoder {
    private readonly ends: (() => void)[]
    constructor(init: VideoEncoderInit) {
      const ends: (() => void)[] = []
      const output: VideoEncoderInit['output'] = (chunk, meta) => {
        ends.shift()?.()
        init.output(chunk, meta)
      }
      super({ ...init, output })
      this.ends = ends
    }
    override encode(...request: Parameters<VideoEncoder['encode']>): void {
      this.ends.push(begin('encode the picture'))
      super.encode(...request)
    }
  }

  return {
    /** Seconds that each stage worked, that two or more did at once, and how much longer the whole took than the slowest. */
    stop(): Record<Stage | 'two or more' | 'all' | 'all ÷ slowest stage', number> {
      Object.assign(exportPorts, { createCompositionRenderer, canvasAudio })
      AudioSampleSource.prototype.add = add
      globalThis.VideoEncoder = VideoEncoder
      const stages = [...spans].map(([stage, own]) => {
        const pieces = own.map((span) => [span])
        return [stage, secondsAtWork(pieces, 1)] as const
      })
      const all = round(performance.now() - startedAt)
      const slowest = Math.max(...stages.map(([, seconds]) => seconds))
      return {
        ...(Object.fromEntries(stages) as Record<Stage, number>),
        'two or more': secondsAtWork([...spans.values()], 2),
        all,
        'all ÷ slowest stage': Math.round((100 * all) / slowest) / 100,
      }
    },
  }
}

/** While at least so many of the groups had work. */
function secondsAtWork(groups: readonly (readonly Span[])[], atOnce: number): number {
  const times = groups.flat(2).toSorted((a, b) => a - b)
  return round(
    times.slice(1).reduce((sum, end, index) => {
      const start = times[index]!
      const busy = groups.filter((spans) => spans.some(([from, to]) => from <= start && to >= end)).length
      return busy >= atOnce ? sum + end - start : sum
    }, 0),
  )
}

function round(milliseconds: number): number {
  return Math.round(milliseconds / 10) / 100
}
