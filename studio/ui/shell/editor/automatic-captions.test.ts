/*
 * Checks when clips get captions by themselves: once their transcript is ready, one time per clip,
 * and within an agent's edit before its receipt. The transcript is mocked, while the stores are
 * the real ones.
 */
import { expect, it, vi } from 'vitest'
import { setAgentEditing } from '@/conversation/session/editing-lock'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { openEditor, startRun } from '@/executor/core/editor-fixture'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { createTranscript } from '@/text/speech/transcripts'
import { followNewClips } from './automatic-captions'

// Keeps the rest of the module and replaces only the reading of transcripts.
vi.mock('@/storage/workspace/transcripts', async (original) => ({
  ...(await original<object>()),
  getTranscript: async (mediaId: string) =>
    createTranscript({ mediaId, model: 'm', quantization: 'q' }, [
      ...[0, 4].map((start) => ({
        text: 'Hello',
        start,
        end: start + 1,
        words: [{ text: 'Hello', start, end: start + 1 }],
      })),
    ]),
}))

/**
 * Gives one id per caption item, so a clip captioned twice would appear twice.
 */
const captioned = () =>
  ItemsStore.getState().items.flatMap((item) => (item.type === 'subtitle' ? item.source.clipId : []))

it('captions each clip once, as soon as its words are known', async () => {
  fillTimeline({
    items: [
      makeClip('picture', 'V1', 0, 60, { linkedGroupId: 'talk' }),
      makeClip('sound', 'A1', 0, 60, { type: 'audio', linkedGroupId: 'talk' }),
      makeClip('bare', 'V1', 60, 120, { captionAutoAttach: false }),
    ],
  })
  const end = followNewClips()
  // No transcript is ready yet.
  expect(captioned()).toEqual([])
  MediaLibraryStore.setState({ transcriptStatus: { media: 'ready' } })
  // The linked sound shares the captions of the picture, and `bare` opts out through
  // captionAutoAttach.
  await vi.waitFor(() => expect(captioned()).toEqual(['picture']))

  stepEditorHistory('undo')
  // The new clip makes the follower look again; the picture, bare after the undo, has been asked
  // for already and stays without captions.
  ItemsStore.getState()._addItems([makeClip('next', 'V1', 120, 180)])
  await vi.waitFor(() => expect(captioned()).toEqual(['next']))
  end()
})

it('captions the clips of an agent before it hears of its edit', async () => {
  openEditor()
  // The store outlives the test before, where the same media was ready.
  MediaLibraryStore.setState({ transcriptStatus: {} })
  const end = followNewClips()
  // Locked first, so that the ready transcript alone sets nothing off; the edit does.
  setAgentEditing([])
  MediaLibraryStore.setState({ transcriptStatus: { media: 'ready' } })
  const { call, executor } = startRun()
  const move = { type: 'move_clip', itemId: 'b', atFrame: 150 }
  const receipt = await call('edit_timeline', { summary: 'Move', operations: [move] })
  expect(receipt).toMatchObject({ status: 'success', revision: executor.current!.revision })
  // Checked without waiting: the captions must be there when the call answers.
  expect(captioned()).toEqual(['a', 'b'])
  setAgentEditing(null)
  end()
})
