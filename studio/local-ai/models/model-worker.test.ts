/*
 * Checks with a fake worker that a model's load survives one of two waiting requests being aborted
 * and ends when the last one is.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { ModelWorker } from './model-worker'

test('whoever stops waiting for a model ends its download, unless others wait too', async () => {
  const terminate = vi.fn()
  const worker = new ModelWorker<object, { type: string }>(
    { id: 'a', feature: 'depth', featureLabel: 'Depth', modelKey: 'small', modelLabel: 'Small' },
    () => ({ postMessage() {}, terminate }) as object as Worker,
    'depth',
  )
  onTestFinished(() => worker.terminate())
  const wait = () => {
    const stop = new AbortController()
    // Nothing ever answers here, so a request can end only through its own signal.
    const waiting = worker.request({}, stop.signal, () => undefined)
    return () => {
      stop.abort(new Error('stopped'))
      return expect(waiting).rejects.toThrow('stopped')
    }
  }
  const [stopFirst, stopSecond] = [wait(), wait()]
  await stopFirst()
  // One job is still counted at this point, which keeps the worker alive.
  expect(terminate).not.toHaveBeenCalled()
  await stopSecond()
  expect(terminate).toHaveBeenCalledOnce()
})
