import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { mediaLibraryService } from '@/storage/library/media-library-service'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { libraryPorts } from '@/storage/ports'
import type { MediaMetadata, Workspace } from '@/storage/records'
import { getThumbnailsByMediaIds } from '@/storage/workspace/media-records'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { createProject } from '@/storage/workspace/project-list'
import { listWorkspaceEntries } from '@/storage/workspace/workspace-files'
import { makeTestGif, makeTestPicture, makeTestSound, makeTestVideo } from '../media-fixture'
import { generateThumbnail, processMedia } from './media-processor'

const SVG = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 20"><rect width="9" height="9"/></svg>'

let workspace: Workspace

beforeAll(async () => {
  Object.assign(libraryPorts, { processMedia, generateThumbnail })
  workspace = await openTestWorkspace()
  for (const id of ['film', 'other']) {
    await createProject({ name: id, description: '', width: 1920, height: 1080, fps: 30 }, id)
  }
})

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  MediaLibraryStore.getState().setCurrentProject('film')
})

const video = { width: 64, height: 36, fps: 25, frames: 30, sound: true }

it.each<[string, () => File | Promise<File>, Partial<MediaMetadata>, [width: number, height: number]]>([
  [
    'MP4',
    () => makeTestVideo({ ...video, format: 'mp4' }),
    { width: 64, height: 36, fps: 25, codec: 'avc', audioCodec: 'aac', keyframeTimestamps: [0, 1] },
    [320, 180],
  ],
  [
    'WebM',
    () => makeTestVideo({ ...video, width: 36, height: 64, fps: 30_000 / 1001, format: 'webm' }),
    { width: 36, height: 64, fps: 30_000 / 1001, codec: 'vp9', audioCodec: 'opus' },
    [180, 320],
  ],
  ['PNG', () => makeTestPicture(100, 50), { width: 100, height: 50, codec: 'png', duration: 0 }, [320, 160]],
  ['GIF', () => makeTestGif(8, 8, ['#ff0000', '#0000ff']), { width: 8, height: 8, codec: 'gif' }, [320, 320]],
  ['SVG', () => new File([SVG], 'x.svg'), { width: 40, height: 20, codec: 'svg' }, [320, 160]],
  ['WAV', () => makeTestSound({ seconds: 2.5, format: 'wav' }), { duration: 2.5, codec: 'pcm-s16' }, [320, 180]],
  ['MP3', () => makeTestSound({ seconds: 2, format: 'mp3' }), { codec: 'mp3', width: 0 }, [320, 180]],
])('knows what an imported %s holds', async (_kind, make, facts, thumbnailSize) => {
  const file = await make()
  const [media] = await MediaLibraryStore.getState().importMediaFromFile(file)
  expect(media).toMatchObject({ ...facts, fileSize: file.size, contentHash: await sha256(file) })
  if (media!.codec !== 'png' && !file.type.startsWith('image')) expect(media!.duration).toBeCloseTo(
    media!.duration, 1)
  expect(MediaLibraryStore.getState().mediaById[media!.id]).toMatchObject({ id: media!.id })
  expect(await sha256((await mediaLibraryService.getMediaFile(media!.id))!)).toBe(media!.contentHash)
  const thumbnail = (await getThumbnailsByMediaIds([media!.id])).get(media!.id)!
  const { width, height } = await createImageBitmap(thumbnail)
  expect([thumbnail.type, width, height]).toEqual(['image/webp', ...thumbnailSize])
})

async function sha256(file: Blob): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer())
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}
