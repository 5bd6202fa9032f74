import type { VideoSample } from 'mediabunny'
import { describe, expect, it, vi } from 'vitest'
import { createExportPacer } from './pacer'
import { ExportRenderLoop } from './render-loop'

/** Notes what the loop does; each encode waits to be ended. */
function makeLoop(options: Partial<Parameters<typeof ExportRenderLoop>[0]> = {}) {
  const steps: string[] = []
  const encodes: { resolve(): void; reject(error: Error): void }[] = []
  const run = ExportRenderLoop({
    totalFrames: 4,
    renderFrame: async (frame) => void steps.push(`draw ${frame}`),
    captureSample: async (frame) => {
      steps.push(`capture ${frame}`)
      return { close: () => steps.push(`close ${frame}`) } as unknown as VideoSample
    },
    // The loop encodes in frame order, so encodes[n] belongs to frame n.
    encodeSample: () => new Promise((resolve, reject) => encodes.push({ resolve, reject })),
    ...options,
  })
  // A rejection may come before the test awaits run, and would then count as unhandled. Whoever
  // awaits run still gets it.
  run.catch(() => {})
  // A timer fires after the pending microtasks, so by then the loop has gone as far as it can
  // without another encode ending.
  const settled = () => new Promise((resolve) => setTimeout(resolve))
  return { run, steps, encodes, settled }
}

describe('drawing', () => {
  it.each([
    [0, 1],
    [1, 1],
    [2.9, 2],
  ])('runs ahead of a queue of %f by one frame', async (encodeQueueSize, samples) => {
    const { steps, settled } = makeLoop({ encodeQueueSize })
    await settled()
    expect(steps.filter((step) => step.startsWith('capture'))).toHaveLength(samples)
    // With 2.9 the limit is 2: frames 0 and 1 are drawn and captured, then frame 2 is drawn and
    // waits for the first encode.
    expect(steps.at(-1)).toBe(`draw ${samples}`)
  })

  it('closes each picture when it is encoded, and ends with the last', async () => {
    const { run, steps, encodes, settled } = makeLoop({ totalFrames: 2 })
    await settled()
    encodes[0]!.resolve()
    await settled()
    // The loop waits for the encode together with its close, which is why "close 0" stands before
    // "capture 1".
    expect(steps).toEqual(['draw 0', 'capture 0', 'draw 1', 'close 0', 'capture 1'])
    encodes[1]!.resolve()
    await run
    expect(steps.at(-1)).toBe('close 1')
  })

  it('ends on a cancel when the encoder has, whatever that said', async () => {
    const ending = new AbortController()
    const onAbort = vi.fn(async () => {})
    const { run, encodes, settled } = makeLoop({
      signal: ending.signal,
      encodeQueueSize: 9,
      onAbort,
      renderFrame: async () => ending.abort(),
    })
    await settled()
    expect(onAbort).not.toHaveBeenCalled()
    // The abort falls into the drawing of frame 0, which is still captured and encoded. Frame 1
    // then finds the signal aborted and waits for this encode, whose error is dropped in favour of
    // the cancel.
    encodes[0]!.reject(new Error('Encoder failed'))
    await expect(run).rejects.toThrow('Render cancelled')
    expect(onAbort).toHaveBeenCalledOnce()
  })

  it('ends at once with what failed beside it; an encode that fails later harms nobody', async () => {
    // The loop asks once a frame: frame 0 goes through, frame 1 throws while the first encode is
    // still pending.
    const getPendingError = vi.fn().mockReturnValueOnce(undefined).mockReturnValue(new Error('Disk full'))
    const { run, encodes } = makeLoop({ getPendingError })
    await expect(run).rejects.toThrow('Disk full')
    encodes[0]!.reject(new Error('Encoder closed'))
    // Leaves time for an unhandled rejection to surface, which would fail the test run.
    await new Promise((resolve) => setTimeout(resolve))
  })
})

describe('the pacer', () => {
  const isSettled = async (promise: Promise<void>) =>
    Promise.race([promise.then(() => true), new Promise((resolve) => setTimeout(resolve, 5, false))])

  it('holds back what runs too far ahead until the other follows, ends or all is cancelled', async () => {
    const ending = new AbortController()
    // Sound may lead by 2: it passes at 2, and at 3 it waits until the picture is at 1. Picture
    // may lead by 0.5, so 4 needs the sound at 3.5.
    const pacer = createExportPacer({ picture: 0.5, sound: 2 }, ending.signal)
    expect(await isSettled(pacer.reach('sound', 2))).toBe(true)
    const ahead = pacer.reach('sound', 3)
    expect(await isSettled(ahead)).toBe(false)
    void pacer.reach('picture', 1)
    expect(await isSettled(ahead)).toBe(true)
    const picture = pacer.reach('picture', 4)
    expect(await isSettled(picture)).toBe(false)
    void pacer.reach('sound', 3.5)
    expect(await isSettled(picture)).toBe(true)

    const cancelled = pacer.reach('sound', 9)
    expect(await isSettled(cancelled)).toBe(false)
    ending.abort()
    // A cancel has to resolve the wait; a rejection would come through isSettled and fail the
    // test.
    expect(await isSettled(cancelled)).toBe(true)

    const alone = createExportPacer({ picture: 2, sound: 2 }, new AbortController().signal)
    const waiting = alone.reach('sound', 9)
    alone.close('picture')
    expect(await isSettled(waiting)).toBe(true)
  })
})
