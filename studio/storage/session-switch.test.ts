/*
 * Exercises the session and the switch away from it as a pair: the order of steps, retries after
 * failures, leaving unsaved, other tabs, and the closing of scopes. Both modules keep their state
 * at module level, so each test works on freshly imported copies held in `session` and `leaving`.
 */
import { beforeEach, expect, it, vi } from 'vitest'

type Session = typeof import('./session')
type Switch = typeof import('./session-switch')

let session: Session
let leaving: Switch

beforeEach(async () => {
  // Without this a switch begun in one test would still be pending in the next. The two imports
  // below follow the same reset, so `session-switch` uses the very `session` instance that the
  // tests open accounts in.
  vi.resetModules()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  session = await import('./session')
  leaving = await import('./session-switch')
})

const ACCOUNT = { userId: 'me', realm: 'local', key: 'a'.repeat(64) }
const root = { name: 'folder' } as FileSystemDirectoryHandle

it('stops, saves, acts and loads, in this order', async () => {
  const account = session.openAccount(ACCOUNT)
  const workspace = session.openWorkspace({ root, workspaceId: 'w', name: 'W' })
  const steps: string[] = []
  // Records the phase at the moment of the step, so one list proves both the order and the state
  // that savers see.
  const note = (step: string) => void steps.push(`${step} ${leaving.getSessionSwitchState().phase}`)
  leaving.registerSessionSaver({ stop: () => note('stop') })
  leaving.registerSessionSaver({
    flush: async () => {
      // Throws if the workspace were closed before the savers had run.
      session.assertWorkspaceCurrent(workspace)
      note('flush')
    },
  })
  const removed = leaving.registerSessionSaver({ flush: async () => note('removed') })
  removed()
  expect(leaving.isSessionClosing()).toBe(false)
  const run = leaving.requestSessionSwitch({
    reason: 'sign-out',
    afterSave: async () => note('act'),
    complete: () => note('wrong'),
  })
  // Checked without awaiting: the phase changes and background work is aborted before the request
  // returns.
  expect(leaving.isSessionClosing()).toBe(true)
  expect(leaving.backgroundWorkSignal().aborted).toBe(true)
  // Joins the running switch: the reason `other` is dropped, but the new `complete` replaces the
  // one that would note `wrong`.
  const second = leaving.requestSessionSwitch({ reason: 'other', complete: () => note('load') })
  expect(second).toBe(run)
  await run
  expect(steps).toEqual(['stop saving', 'flush saving', 'act saving', 'load reloading'])
  expect(account.signal.aborted).toBe(true)
  expect(() => session.assertWorkspaceCurrent(workspace)).toThrow(session.WorkspaceScopeClosedError)
})

it('waits for the person when a save or the action fails, and saves only once', async () => {
  session.openAccount(ACCOUNT)
  let flushes = 0
  let isDiskFull = true
  let isOffline = true
  const complete = vi.fn()
  leaving.registerSessionSaver({
    async flush() {
      flushes++
      if (isDiskFull) throw new Error('disk full')
    },
  })
  const afterSave = async () => {
    if (isOffline) throw new Error('offline')
  }
  await leaving.requestSessionSwitch({ reason: 'switch', afterSave, complete })
  expect(leaving.getSessionSwitchState()).toMatchObject({ phase: 'save-error', reason: 'switch' })
  // Flushing by hand still reports the error itself, even while the switch waits in `save-error`.
  await expect(leaving.flushSessionSavers()).rejects.toThrow('disk full')
  isDiskFull = false
  await leaving.resumeSessionSwitch()
  expect(leaving.getSessionSwitchState().phase).toBe('action-error')
  // The action failed before the session was closed, so the account is still usable for a retry.
  expect(session.currentAccount()?.signal.aborted).toBe(false)
  isOffline = false
  await leaving.resumeSessionSwitch()
  // One flush from the request, one by hand and one from the first resume make 3; the second
  // resume repeats only the action.
  expect(flushes).toBe(3)
  expect(complete).toHaveBeenCalledOnce()
})

it('leaves without saving when the person says so', async () => {
  const flush = vi.fn(async () => Promise.reject(new Error('never')))
  const complete = vi.fn()
  leaving.registerSessionSaver({ flush })
  await leaving.requestSessionSwitch({ reason: 'leave', complete })
  await leaving.resumeSessionSwitch(true)
  // The single call is the failed first attempt; resuming with `true` adds none.
  expect(flush).toHaveBeenCalledOnce()
  expect(complete).toHaveBeenCalledOnce()
})

it('makes other tabs save and load again', async () => {
  const assign = vi.fn()
  vi.stubGlobal('location', { assign })
  leaving.followOtherTabs()
  const flush = vi.fn(async () => {})
  leaving.registerSessionSaver({ flush })

  // A second set of module instances stands in for another tab, with its own savers and state but
  // the same channel name.
  vi.resetModules()
  const otherTab: Switch = await import('./session-switch')
  const complete = vi.fn()
  await otherTab.requestSessionSwitch({ reason: 'sign-out', notifyOtherTabs: true, complete })
  // The message carries only a reason, so the following tab loads the default path.
  await vi.waitFor(() => expect(assign).toHaveBeenCalledWith('/projects'))
  // The other tab announces itself twice, before and after its action, yet this one saves once.
  expect(flush).toHaveBeenCalledOnce()
  expect(leaving.getSessionSwitchState()).toEqual({ phase: 'reloading', reason: 'sign-out', error: null })
  vi.unstubAllGlobals()
})

it('knows an account by its record and closes its workspace with it', async () => {
  expect(session.currentAccount()).toBeNull()
  expect(session.hasInteractiveDocument()).toBe(false)
  expect(() => session.openWorkspaceScope()).toThrow(session.WorkspaceScopeClosedError)
  const first = session.openAccount(ACCOUNT)
  expect(session.openAccount({ ...ACCOUNT })).toBe(first)
  session.openWorkspace({ root, workspaceId: 'w', name: 'W' })
  const job = new AbortController()
  const scope = session.openWorkspaceScope(job.signal)
  // This guard never throws, so the error expected below can only come from the closed workspace.
  const fileScope = session.workspaceFileScope(root, { assertCurrent: () => {} })
  expect(fileScope.lockKey).toContain('w')

  const other = session.openAccount({ userId: 'you', realm: 'hosted', key: 'b'.repeat(64) })
  expect(scope.signal.aborted).toBe(true)
  expect(() => scope.assertCurrent()).toThrow(session.WorkspaceScopeClosedError)
  expect(() => fileScope.assertCurrent()).toThrow(session.WorkspaceScopeClosedError)
  expect(() => session.assertAccountCurrent(first)).toThrow(session.AccountScopeChangedError)
  // A copy with equal fields is refused too, because accounts are compared by identity.
  expect(() => session.assertAccountCurrent({ ...other })).toThrow(session.AccountScopeChangedError)
  expect(session.currentWorkspace()).toBeNull()
  expect(() => session.workspaceFileScope({ name: 'foreign' } as FileSystemDirectoryHandle)).toThrow(
    session.WorkspaceScopeClosedError,
  )
})
