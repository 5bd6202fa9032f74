/*
 * Takes the page out of its account or workspace: it stops background work, flushes the savers,
 * runs the requested action, closes the session and loads a page. A request stores itself in
 * `pending` and starts a run; a failed save or action ends that run in an error phase, from which
 * a resume starts another. The module state serves a single departure, because `pending`, the
 * aborted controller and the `reloading` phase are never reset.
 */
import { createLogger } from '@/base/logger'
import { closeSession, currentAccount, notifySessionListeners, storageClosedError } from './session'

export interface SessionSaver {
  /** Starts no new saves and background work from here on. */
  stop?(): void
  /** May write the project, but not private storage, whose scopes are closed by then. */
  flush?(): Promise<void>
}

export interface SessionSwitchRequest {
  reason: string
  /** The path to load afterwards. */
  target?: string
  notifyOtherTabs?: boolean
  afterSave?(): Promise<void>
  /** Replaces the page load. */
  complete?(): void
}

export interface SessionSwitchState {
  phase: 'active' | 'saving' | 'save-error' | 'action-error' | 'reloading'
  reason: string
  error: string | null
}

const SAVE_ERROR = 'Your latest changes could not be saved. Retry, or explicitly leave without saving.'
const ACTION_ERROR = 'Could not complete this action. Retry, or reload Studio to verify your session.'
const DEFAULT_TARGET = '/projects'
const TABS_CHANNEL = 'quobrix-studio-session'

const log = createLogger('SessionSwitch')

const savers = new Set<SessionSaver>()
const listeners = new Set<() => void>()
const backgroundWork = new AbortController()

let state: SessionSwitchState = { phase: 'active', reason: '', error: null }
let pending: SessionSwitchRequest | null = null
let transition: AbortController | null = null
/**
 * Fixed at the first request, so retries flush the same savers even if some are unregistered
 * meanwhile; one registered later is not part of the switch.
 */
let leavingSavers: readonly SessionSaver[] = []
let run: Promise<void> | null = null
/**
 * Outlives a failed action, so a retry does not flush again.
 */
let isSaved = false
let otherTabs: BroadcastChannel | null = null

/** Answers the removal. */
export function registerSessionSaver(saver: SessionSaver): () => void {
  savers.add(saver)
  return () => savers.delete(saver)
}

/** Runs every saver's `flush` without leaving; rejects with the first failure, in order of registration. */
export async function flushSessionSavers(): Promise<void> {
  const failure = await flushAll([...savers])
  if (failure) throw failure.reason
}

export function getSessionSwitchState(): SessionSwitchState {
  return state
}

export function subscribeSessionSwitch(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** From the first request on: start no new work then. */
export function isSessionClosing(): boolean {
  // The second test covers an account that was closed without a switch.
  return state.phase !== 'active' || currentAccount()?.signal.aborted === true
}

/** Fires when the page begins to leave its account or workspace. */
export function backgroundWorkSignal(): AbortSignal {
  return backgroundWork.signal
}

/** The switch in progress; its signal fires when the page has left. */
export function activeWorkspaceTransition(): { signal: AbortSignal } | null {
  return transition
}

/** Never rejects: failures become phases. */
export function requestSessionSwitch(request: SessionSwitchRequest): Promise<void> {
  if (pending) {
    if (request.complete) {
      // Only `complete` is taken from a later request; its target, action and reason are ignored.
      // Once the phase is `reloading`, it is called directly.
      pending.complete = request.complete
      if (state.phase === 'reloading') request.complete()
    }
    // While the switch waits in an error phase there is no run, and a new request does not retry;
    // only a resume does.
    return run ?? Promise.resolve()
  }
  // Copied, since `complete` may be overwritten later and the caller's object must not change.
  pending = { ...request }
  transition = new AbortController()
  leavingSavers = [...savers]
  return beginRun(false, true)
}

export function resumeSessionSwitch(skipSaving = false): Promise<void> {
  return beginRun(skipSaving, false)
}

/** When another tab leaves the account or workspace, this one saves and loads again too. */
export function followOtherTabs(): void {
  if (otherTabs) return
  otherTabs = new BroadcastChannel(TABS_CHANNEL)
  otherTabs.onmessage = (event: MessageEvent<{ reason: string }>) => {
    // Does not ask to notify other tabs, or tabs would keep answering each other.
    void requestSessionSwitch({ reason: event.data.reason })
  }
}

function beginRun(skipSaving: boolean, isFirst: boolean): Promise<void> {
  if (run) return run
  if (!pending || state.phase === 'reloading') return Promise.resolve()
  const request = pending
  // Deferring `leave` to a microtask lets the lines below set `run` and the phase and stop work
  // before any flush begins.
  const current = Promise.resolve()
    .then(() => leave(request, skipSaving))
    .finally(() => {
      run = null
    })
  run = current
  state = { phase: 'saving', reason: request.reason, error: null }
  if (isFirst) stopWork()
  publish()
  return current
}

function stopWork(): void {
  backgroundWork.abort(storageClosedError())
  notifySessionListeners()
  for (const saver of leavingSavers) {
    // One saver that throws must not keep the rest from being stopped.
    try {
      saver.stop?.()
    } catch (error) {
      log.warn('Could not stop a session saver', error)
    }
  }
}

async function leave(request: SessionSwitchRequest, skipSaving: boolean): Promise<void> {
  // Stays set if the action then fails, so a later plain resume does not bring the skipped save
  // back.
  if (skipSaving) isSaved = true
  if (!isSaved) {
    const failure = await flushAll(leavingSavers)
    if (failure) {
      log.error('Outgoing workspace save failed', failure.reason)
      setState('save-error', request.reason, SAVE_ERROR)
      return
    }
    isSaved = true
  }
  await finish(request)
}

async function finish(request: SessionSwitchRequest): Promise<void> {
  if (request.notifyOtherTabs) tellOtherTabs(request.reason)
  try {
    // Runs before the session is closed, so a failure leaves the account open and the action can
    // be repeated.
    await request.afterSave?.()
    closeSession()
  } catch (error) {
    log.warn('Account or workspace change failed', error)
    setState('action-error', request.reason, ACTION_ERROR)
    return
  } finally {
    // Also reached through the `return` above, so a failed action is announced a second time as
    // well.
    if (request.notifyOtherTabs) tellOtherTabs(request.reason)
  }
  transition?.abort(storageClosedError())
  otherTabs?.close()
  setState('reloading', request.reason, null)
  if (request.complete) request.complete()
  else location.assign(request.target ?? DEFAULT_TARGET)
}

async function flushAll(list: readonly SessionSaver[]): Promise<PromiseRejectedResult | undefined> {
  // The async wrapper turns a synchronous throw into a rejection, so the other savers still run
  // and are waited for.
  const results = await Promise.allSettled(list.map(async (saver) => saver.flush?.()))
  // Returns the whole result, not its reason, so that a rejection with `undefined` still counts as
  // a failure.
  return results.find((result) => result.status === 'rejected')
}

function tellOtherTabs(reason: string): void {
  // A channel does not hear its own messages, but a second one in this tab would, so the open one
  // is reused.
  const channel = otherTabs ?? new BroadcastChannel(TABS_CHANNEL)
  channel.postMessage({ reason })
  if (channel !== otherTabs) channel.close()
}

function setState(phase: SessionSwitchState['phase'], reason: string, error: string | null): void {
  state = { phase, reason, error }
  publish()
}

function publish(): void {
  for (const listener of listeners) listener()
}
