/*
 * Decides when the editor staged behind home takes over the screen, and animates the change. Once
 * a request exists and the editor is ready or has had its time, each change of focus, input or
 * agent activity asks for a decision anew; the answer offers the editor, opens it or waits.
 * Opening fades home, navigates, and then ends the stage. The stage store is shared, so
 * isRevealing keeps a second reveal from starting.
 */
import { useNavigate } from '@tanstack/react-router'
import { type RefObject, useEffect, useState } from 'react'
import { createLogger } from '@/base/logger'
import { useStore } from '@/base/use-store'
import { isWriting } from '@/ui/kit/is-writing'
import { EditorReadiness } from '../editor/readiness'
import { slideComposerIntoEditor } from './composer-slide'
import { decideLaunch, LONGEST_WAIT_FOR_AGENT_MS } from './launch-decision'
import { type EditorProject, EditorStage, endStage } from './project-launch'

const FADE_MS = 220

const CROSS_FADE_MS = 120

const log = createLogger('Launch')

/** What takes longer, or cannot get ready, is told by the editor itself. */
const LONGEST_WAIT_MS = 4_000

/** Shows the staged editor once it is asked for and ready; somebody who is typing on home is not interrupted. */
export function useReveal(layer: RefObject<HTMLElement | null>, staged: EditorProject | null): void {
  const navigate = useNavigate()
  const { request, isRevealing } = useStore(EditorStage, (state) => state)
  const projectId = staged?.project.id ?? null
  const isReady = useStore(EditorReadiness, (state) => state.ready && state.projectId === projectId)
  const hasWaited = useHasWaited(projectId)
  const isDue = projectId !== null && request !== null && (isReady || hasWaited) && !isRevealing

  useEffect(() => {
    if (!isDue) return
    const startedAt = performance.now()
    const end = new AbortController()
    let agentActive = false

    const decide = () => {
      // Queued microtasks and the agent import can still call this after the cleanup.
      if (end.signal.aborted || EditorStage.getState().isRevealing) return
      const decision = decideLaunch({
        asked: request.now,
        writing: isWriting(),
        agentActive,
        waitedMs: performance.now() - startedAt,
      })
      EditorStage.setState({ isOffered: decision === 'offer' })
      if (decision !== 'go' || !layer.current) return
      // This makes isDue false, so the effect is cleaned up and its listeners go; the reveal
      // itself does not hang on that signal and runs on.
      EditorStage.setState({ isRevealing: true })
      const show = () => navigate({ to: '/editor/$projectId', params: { projectId } })
      // The stage ends either way; on failure endStage is given the error.
      revealEditor(layer.current, show).then(() => endStage(), endStage)
    }
    decide()
    // Without any event nothing would ask again, so the longest wait for the agent needs its own
    // call.
    const timer = setTimeout(decide, LONGEST_WAIT_FOR_AGENT_MS)
    // The focus has moved only after its event.
    const decideSoon = () => queueMicrotask(decide)
    for (const event of ['focusin', 'focusout', 'input']) {
      document.addEventListener(event, decideSoon, { signal: end.signal })
    }
    if (!request.now) {
      void followAgent(end.signal, (isActive) => {
        agentActive = isActive
        decide()
      })
    }
    return () => {
      end.abort()
      clearTimeout(timer)
    }
  }, [isDue, request, projectId, layer, navigate])
}

/** Tells whether the agent of the staged project is at work, now and after each change. */
async function followAgent(signal: AbortSignal, tell: (isActive: boolean) => void): Promise<void> {
  const { AgentSessionStore } = await import('@/conversation/session/agent-session-store')
  const store = AgentSessionStore.getState().session?.conversation.store
  // An abort during the import must be caught here, since a listener added to an aborted signal is
  // not called. Without a session nothing is told, and the agent counts as idle.
  if (!store || signal.aborted) return
  const tellPhase = () => tell(store.getState().phase !== 'idle')
  signal.addEventListener('abort', store.subscribe(tellPhase))
  tellPhase()
}

function useHasWaited(projectId: string | null): boolean {
  // Holding the id and not a flag makes the wait of an earlier project void as soon as another is
  // staged, before any effect has run.
  const [waitedFor, setWaitedFor] = useState<string | null>(null)
  useEffect(() => {
    if (!projectId) return
    const timer = setTimeout(() => setWaitedFor(projectId), LONGEST_WAIT_MS)
    return () => clearTimeout(timer)
  }, [projectId])
  return projectId !== null && waitedFor === projectId
}

/** Home fades away over the editor that stands ready behind it; then `navigate` makes the editor the page. */
async function revealEditor(layer: HTMLElement, navigate: () => Promise<void>): Promise<void> {
  const covers = [...document.querySelectorAll<HTMLElement>('[data-editor-cover]')]
  const isReduced = matchMedia('(prefers-reduced-motion: reduce)').matches
  const duration = isReduced ? CROSS_FADE_MS : FADE_MS
  const fades = covers.map((cover) => {
    cover.style.pointerEvents = 'none'
    // Filled forwards, the covers stay invisible while the navigation runs; without it home would
    // flash back at the end of the fade.
    return cover.animate({ opacity: [1, 0] }, { duration, easing: 'ease-out', fill: 'forwards' })
  })
  const scale = isReduced ? [1, 1] : [0.985, 1]
  fades.push(layer.animate({ scale }, { duration, easing: 'ease-out' }))
  const assistant = layer.querySelector<HTMLElement>('[data-testid="editor-assistant-column"]')
  if (assistant) slideComposerIntoEditor(assistant)
  try {
    await Promise.all(fades.map((fade) => fade.finished))
    log.event('editor-revealed', { revealMotion: isReduced ? 'crossfade' : 'slide', revealMs: duration })
    await navigate()
  } finally {
    // Also when the navigation fails: cancelling gives the covers back their opacity, and they
    // take clicks again.
    for (const fade of fades) fade.cancel()
    for (const cover of covers) cover.style.pointerEvents = ''
  }
}
