/*
 * Tests the close handshake on two levels: first the bare gate, whose callbacks are logged in
 * order, then the window around it with its timer and its question to the person. Fake timers let
 * the 30 seconds pass at once. In both parts the order of `ready`, `request`, `receive` and
 * `documentChanged` is what decides the outcome.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { MessageBox, MessageBoxAnswer } from '../shell/desktop-shell'
import { CloseGate, requestWindowClose } from './close-gate'

describe('the gate', () => {
  function openGate() {
    const calls: string[] = []
    let count = 0
    const gate = new CloseGate({
      send: (id) => calls.push(`send ${id}`),
      finish: () => calls.push('finish'),
      failed: () => calls.push('failed'),
      // Predictable ids let a test answer a request, or miss it on purpose: the first is `id1`,
      // the next `id2`.
      createId: () => `id${++count}`,
    })
    return { gate, calls }
  }

  test('a page that never spoke is not waited for', () => {
    const { gate, calls } = openGate()
    gate.request()
    expect(calls).toEqual(['finish'])
    // `isClosing` is false again as soon as closing is allowed, and a page that reports ready now
    // is turned away.
    expect([gate.canClose, gate.isClosing, gate.ready()]).toEqual([true, false, false])
  })

  test('only the answer to its own request closes the window, once', () => {
    const { gate, calls } = openGate()
    expect(gate.ready()).toBe(true)
    // Comes before any request is pending, so it must not count later, although its id will be the
    // right one.
    gate.receive({ requestId: 'id1', status: 'ready' })
    gate.request()
    gate.request()
    for (const answer of [null, 'ready', { status: 'ready' }, { requestId: 'id0', status: 'ready' }]) {
      gate.receive(answer)
    }
    // The id fits, but an unknown status changes nothing.
    gate.receive({ requestId: 'id1', status: 'later' })
    expect(calls).toEqual(['send id1'])
    // An error keeps the request pending, which is why the same id can still be answered with
    // 'ready'. That answer ends it, so the repeated one is ignored.
    gate.receive({ requestId: 'id1', status: 'error' })
    gate.receive({ requestId: 'id1', status: 'ready' })
    gate.receive({ requestId: 'id1', status: 'ready' })
    expect(calls).toEqual(['send id1', 'failed', 'finish'])
  })

  test('a page that is loaded again while the window closes is asked anew', () => {
    const { gate, calls } = openGate()
    gate.ready()
    gate.request()
    gate.receive({ requestId: 'id1', status: 'saving' })
    gate.documentChanged()
    // The earlier document's answer arrives late: its request was forgotten with the document, so
    // it must not close the window.
    gate.receive({ requestId: 'id1', status: 'ready' })
    expect([gate.isSaving, calls]).toEqual([false, ['send id1']])
    // False because the window is still closing; the same call sends the new document a request
    // with a fresh id.
    expect(gate.ready()).toBe(false)
    expect(calls).toEqual(['send id1', 'send id2'])
  })
})

describe('the window', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  function openWindow() {
    const sent: string[] = []
    const asked: (MessageBox & { answer(button: number): void; fail(): void })[] = []
    const [show, complete] = [vi.fn(), vi.fn()]
    const shell = {
      ask: (box: MessageBox) =>
        new Promise<MessageBoxAnswer>((resolve, reject) => {
          const answer = (button: number) => resolve({ button, isChecked: false })
          asked.push({ ...box, answer, fail: () => reject(new Error('no screen')) })
          // Withdrawing the question settles it with the cancel button, so the code under test
          // must look at the signal and not take this for a choice.
          box.signal?.addEventListener('abort', () => answer(box.cancelButton))
        }),
    }
    const close = requestWindowClose(() => ({ show }), complete, { shell, send: (id) => sent.push(id) })
    // Has to come before the request, or the gate would close at once without asking the page.
    close.ready()
    close.request()
    return { close, sent, asked, show, complete }
  }

  test('a silent page leaves the choice to the person, every 30 seconds', async () => {
    const { close, sent, asked, complete } = openWindow()
    await vi.advanceTimersByTimeAsync(29_999)
    expect(asked).toHaveLength(0)
    // 29,999 + 1 reaches the 30,000 ms exactly.
    await vi.advanceTimersByTimeAsync(1)
    expect(asked[0]!.message).toBe('Studio is not responding to the close request.')
    // Doesn't withdraw the open question; it changes the wording of the next one.
    close.receive({ requestId: sent[0], status: 'saving' })
    // Button 0 keeps waiting and starts another 30 seconds; button 1, further down, quits without
    // saving.
    asked[0]!.answer(0)
    await vi.advanceTimersByTimeAsync(30_000)
    expect(asked[1]!.message).toBe('Saving your changes is taking longer than expected.')
    expect(complete).not.toHaveBeenCalled()
    asked[1]!.answer(1)
    // Moves no time, but lets the code that awaits the answer go on.
    await vi.advanceTimersByTimeAsync(0)
    expect(complete).toHaveBeenCalledOnce()
  })

  test('the question goes when the page answers after all', async () => {
    const { close, sent, asked, complete } = openWindow()
    await vi.advanceTimersByTimeAsync(30_000)
    close.receive({ requestId: sent[0], status: 'ready' })
    expect([asked[0]!.signal?.aborted, close.canClose]).toEqual([true, true])
    // Long enough for two more questions, had the timer been set again.
    await vi.advanceTimersByTimeAsync(60_000)
    expect([asked.length, complete.mock.calls.length]).toEqual([1, 1])
  })

  test('after a failed save the window comes to the front, and closing again saves again', async () => {
    const { close, sent, asked, show, complete } = openWindow()
    close.receive({ requestId: sent[0], status: 'error' })
    expect(show).toHaveBeenCalledOnce()
    // The failure cleared the timer, so nobody is asked while the window stays open.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(asked).toHaveLength(0)
    close.request()
    // The request was still pending, so it is sent again under its old id.
    expect(sent).toEqual([sent[0], sent[0]])
    close.receive({ requestId: sent[0], status: 'ready' })
    expect(complete).toHaveBeenCalledOnce()
  })

  test('a window that stayed open does not close when its page is loaded again', () => {
    const { close, sent, complete } = openWindow()
    close.receive({ requestId: sent[0], status: 'error' })
    // After a failure this puts a fresh gate in place, so the earlier wish to close is gone and
    // the next request gets a new id.
    close.documentChanged()
    expect([close.ready(), close.isClosing]).toEqual([true, false])
    close.request()
    expect(sent).toHaveLength(2)
    close.receive({ requestId: sent[1], status: 'ready' })
    expect(complete).toHaveBeenCalledOnce()
  })
})
