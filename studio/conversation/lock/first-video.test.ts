/*
 * Puts videos into the library store step by step and looks at whether the offer to match the
 * project's settings opens. Each case uses a project id of its own, because closing the offer is
 * all that is reset between tests.
 */
import { beforeEach, expect, it } from 'vitest'
import { ProjectMediaMatchStore } from '@/editing/interaction/project-media-match'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import type { PendingAgentRequest } from '../records'
import { clearPendingRequest, PendingRequestStore } from '../requests/pending-request'
import { setAgentEditing } from '../session/editing-lock'
import { offerMatchToFirstVideo } from './first-video'

/**
 * Sizes and frame rate must be above zero, or the items would not count as videos.
 */
const FORMAT = { fileName: 'a.mp4', width: 640, height: 360, fps: 25 }

function showLibrary(currentProjectId: string, ...ids: string[]): void {
  const mediaItems = ids.map((id) => ({ id, mimeType: 'video/mp4', ...FORMAT }) as MediaMetadata)
  MediaLibraryStore.setState({ currentProjectId, isLoading: false, mediaItems })
}

beforeEach(() => ProjectMediaMatchStore.getState().close())

// Each row gives the project, the ids there at the start, whether the agent holds the lock when
// the new video arrives, and whether an offer is due.
it.each([
  ['offers to match the first video of the person, once', 'first', [], false, true],
  ['does not ask in a project that had a video', 'second', ['old'], false, false],
  ['does not ask for what the agent brought in', 'third', [], true, false],
])('%s', (_, projectId, known, byAgent, isOffered) => {
  showLibrary(projectId, ...known)
  // The first check runs inside this call and notes the known ids, so the library has to be shown
  // before it.
  const stop = offerMatchToFirstVideo(projectId)
  // An empty list still locks; null lifts the lock.
  setAgentEditing(byAgent ? [] : null)
  showLibrary(projectId, ...known, 'new')
  setAgentEditing(null)
  const { isOpen, offer, close } = ProjectMediaMatchStore.getState()
  expect(isOpen).toBe(isOffered)
  if (isOffered) expect(offer).toEqual({ projectId, video: FORMAT })
  close()
  // One more video must not ask again, whether the first was offered, known or brought in by the
  // agent.
  showLibrary(projectId, ...known, 'new', 'newer')
  expect(ProjectMediaMatchStore.getState().isOpen).toBe(false)
  stop()
})

it('does not ask for what comes with a request from home', () => {
  const pending = { projectId: 'fourth', request: { prompt: 'A teaser' } } as PendingAgentRequest
  // With a request and a phase other than 'idle', the project counts as coming from home.
  PendingRequestStore.setState({ pending, phase: 'preparing' })
  showLibrary('fourth')
  const stop = offerMatchToFirstVideo('fourth')
  showLibrary('fourth', 'new')
  // The video before this has settled the matter for the project, so a later one does not ask even
  // with the request gone.
  clearPendingRequest()
  showLibrary('fourth', 'new', 'newer')
  expect(ProjectMediaMatchStore.getState().isOpen).toBe(false)
  stop()
})
