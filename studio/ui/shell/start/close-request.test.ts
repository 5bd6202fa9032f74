/*
 * Plays the desktop host with a fake bridge that writes every answer into one list and lets a test
 * ask for the window to close. The tests compare that list, so they check the order of the answers
 * as well as their content. The person's part is played by answering the open request in
 * LeaveRequestStore.
 */
import type { CloseAnswer, DesktopBridge } from '@quobrix/desktop-bridge/bridge'
import { afterEach, expect, test, vi } from 'vitest'
import { registerSessionSaver } from '@/storage/session-switch'
import { LeaveRequestStore, registerLeaveBlocker } from '../home/leave-blockers'
import { answerCloseRequests } from './close-request'

afterEach(() => {
  globalThis.quobrixDesktop = undefined
})

function openWindow() {
  const answers: string[] = []
  let ask = (_: string) => {}
  globalThis.quobrixDesktop = {
    onBeforeClose(listener: typeof ask) {
      ask = listener
      return () => {}
    },
    answerClose: ({ requestId, status }: CloseAnswer) => void answers.push(`${requestId} ${status}`),
    announceReady: () => void answers.push('answers'),
  } as DesktopBridge
  answerCloseRequests()
  return { answers, ask: (id: string) => ask(id) }
}

test('the window closes once all savers are done', async () => {
  const { answers, ask } = openWindow()
  const flush = vi.fn(async () => {})
  const unregister = registerSessionSaver({ flush })
  ask('a')
  await vi.waitFor(() => expect(answers).toEqual(['answers', 'a saving', 'a ready']))
  // Fails a single time. The error is answered first, and 'ready' follows once the person accepts
  // the loss.
  flush.mockRejectedValueOnce(new Error('disk full'))
  ask('b')
  await vi.waitFor(() => expect(answers.slice(3)).toEqual(['b saving', 'b error']))
  LeaveRequestStore.getState().request?.answer(true) // without saving
  await vi.waitFor(() => expect(answers.at(-1)).toBe('b ready'))
  unregister()
})

test('a running export stays until the person gives it up', async () => {
  const { answers, ask } = openWindow()
  const unblock = registerLeaveBlocker({ id: 'export', title: 'An export is running', description: '' })
  ask('a')
  // Needs no wait, because the listener answers 'error' before its first await.
  expect(answers).toEqual(['answers', 'a error'])
  LeaveRequestStore.getState().request?.answer(false)
  ask('a')
  LeaveRequestStore.getState().request?.answer(true)
  // Skips 'answers' and the error of the first request, which was turned down and so adds nothing
  // more.
  await vi.waitFor(() => expect(answers.slice(2)).toEqual(['a error', 'a saving', 'a ready']))
  unblock()
})
