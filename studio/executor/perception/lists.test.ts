/*
 * Runs the agent's reading tools against one small project and compares the receipts they return.
 * Before each test an editor is opened and the timeline, markers, media library and folder stores
 * are filled again, so a test may change a store without touching the next one. Most cases stand
 * in a table of tool, arguments, summary and data, and go through a fresh run each. The tests
 * below the table are those that need several calls, or a change of state between them.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { AssetOrganizationStore } from '@/document/core/asset-organization-store'
import { registerEditFollowUp } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { Marker } from '@/document/records'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import type { MediaMetadata } from '@/storage/records'
import { attachTranscriptCaptions } from '@/text/captions/commands'
import { syncCaptionsWithClips } from '@/text/captions/follow-clips'
import { openEditor, startRun } from '../core/editor-fixture'

/**
 * Holds just the fields that these tests set; the cast stands in for the rest of the record.
 */
const asset = (id: string, tags: string[] = []) =>
  ({ id, fileName: `${id}.mp4`, mimeType: 'video/mp4', duration: 9, tags }) as MediaMetadata

const marker = (id: string, frame: number, fields: Partial<Marker> = {}) => ({
  id,
  frame,
  color: '#f00',
  ...fields,
})

// Registered once for the whole run of tests, while the stores below are filled anew before each
// one.
beforeAll(() => registerEditFollowUp('caption-clips', syncCaptionsWithClips))
beforeEach(() => {
  openEditor()
  // The group is locked while its child V2 is not, so local and effective locks differ. The title
  // has an empty label, which leaves its type and its text as the ways to find it.
  fillTimeline({
    items: [
      makeClip('interview', 'V1', 0, 90, { mediaId: 'one', label: 'The Interview' }),
      makeClip('title', 'V2', 0, 30, { type: 'text', label: '', text: 'Hello', mediaId: undefined }),
      makeClip('music', 'A1', 0, 90, { mediaId: 'two', volume: -6 }),
    ],
    tracks: { Group: { isGroup: true, locked: true }, V2: { parentTrackId: 'Group' } },
  })
  // Stored out of order on purpose: frame 50 comes first, and b stands before a although both lie
  // at frame 10. Reading two markers must therefore give a, then b.
  MarkersStore.setState({
    markers: [
      marker('late', 50, { label: 'Chorus', durationInFrames: 0 }),
      marker('b', 10, { triggers: [{ id: 't', kind: 'zoom', itemId: 'title', durationInFrames: 0 }] }),
      marker('a', 10, { durationInFrames: 5 }),
    ],
  })
  // Only the first asset has a transcript status, and the second is listed as broken, so the table
  // can expect "unknown" and unavailable for it.
  const mediaItems = [asset('one', ['talk']), asset('two')]
  MediaLibraryStore.setState({
    currentProjectId: 'film',
    isLoading: false,
    mediaItems,
    transcriptStatus: { one: 'ready' },
    mediaById: Object.fromEntries(mediaItems.map((entry) => [entry.id, entry])),
    brokenMediaIds: ['two'],
  })
  // The entry "gone" has no media item behind it, so neither its folder count nor its tag "lost"
  // may show up in an answer. The tag "talk" is on both the file and its entry and must be listed
  // once.
  AssetOrganizationStore.setState({
    projectId: 'film',
    organization: {
      folders: [
        { id: 'f', name: 'Footage', parentId: null },
        { id: 'g', name: 'Day 1', parentId: 'f' },
      ],
      assets: [
        { assetId: 'one', folderId: 'g', label: 'Anna', tags: ['talk', 'best'] },
        { assetId: 'gone', folderId: 'g', label: null, tags: ['lost'] },
      ],
    } as never,
  })
})

/**
 * Each expected row may leave out fields, but the number and order of rows must agree. Nested
 * objects are compared whole unless they are wrapped as well, as the source of the inspected clip
 * is.
 */
const rows = (key: string, list: object[]) => ({ [key]: list.map((row) => expect.objectContaining(row)) })

// The const tuples keep each tool name a literal, which the type of the call asks for. For the
// pages: offset 1 and limit 1 of 4 tracks end at 2, so the next offset is 2, while offset 3 of 3
// markers gives an empty page and null.
it.each<[string, Parameters<ReturnType<typeof startRun>['call']>[0], object, string, object]>([
  [
    'a locked group reaches its tracks',
    ...(['list_tracks', { offset: 1, limit: 1 }, 'Read 1 of 4 timeline tracks.'] as const),
    {
      ...rows('tracks', [
        {
          id: 'V2',
          kind: 'video',
          parentTrackId: 'Group',
          clipCount: 1,
          local: { locked: false, muted: false, visible: true, solo: false },
          effective: { locked: true, muted: false, visible: true, solo: false },
        },
      ]),
      nextOffset: 2,
    },
  ],
  [
    'nothing lies past the end',
    ...(['list_markers', { offset: 3 }, 'Read 0 of 3 timeline markers.'] as const),
    { markers: [], nextOffset: null, maxFrame: 90 },
  ],
  [
    'markers of one frame come by id',
    ...(['list_markers', { limit: 2 }, 'Read 2 of 3 timeline markers.'] as const),
    {
      markers: [
        { id: 'a', frame: 10, color: '#f00', label: '', durationFrames: 5 },
        {
          id: 'b',
          frame: 10,
          color: '#f00',
          label: '',
          triggers: [{ id: 't', kind: 'zoom', itemId: 'title' }],
        },
      ],
    },
  ],
  [
    'case does not count',
    ...(['list_clips', { query: 'INTERVIEW' }, 'Found 1 matching clips.'] as const),
    rows('clips', [{ id: 'interview', assetId: 'one', volumeDb: 0 }]),
  ],
  [
    'a clip without a name goes by its type',
    ...(['list_clips', { query: 'Text' }, 'Found 1 matching clips.'] as const),
    rows('clips', [{ id: 'title' }]),
  ],
  [
    'a title goes by its words',
    ...(['list_clips', { query: 'hello' }, 'Found 1 matching clips.'] as const),
    rows('clips', [{ id: 'title' }]),
  ],
  [
    'tags of file and folder are one list',
    ...(['list_assets', { folderId: 'g' }, '1 matching project assets.'] as const),
    rows('assets', [{ id: 'one', label: 'Anna', tags: ['talk', 'best'], transcriptStatus: 'ready' }]),
  ],
  [
    'assets without a folder',
    ...(['list_assets', { folderId: null }, '1 matching project assets.'] as const),
    rows('assets', [{ id: 'two', label: 'two.mp4', unavailable: true, transcriptStatus: 'unknown' }]),
  ],
  [
    'assets that are gone do not count',
    ...(['read_asset_organization', {}, '2 project folders; 2 tags.'] as const),
    {
      ...rows('folders', [{ assetCount: 0 }, { path: ['Footage', 'Day 1'], assetCount: 1 }]),
      tags: [
        { name: 'talk', count: 1 },
        { name: 'best', count: 1 },
      ],
      unfiledCount: 1,
    },
  ],
  [
    'exact values of a clip',
    ...(['inspect_clips', { itemIds: ['music'] }, 'Inspected 1 clip.'] as const),
    rows('clips', [
      {
        id: 'music',
        audio: { volume: -6 },
        captions: null,
        source: expect.objectContaining({ startSeconds: 0, endSeconds: 3, speed: 1, reversed: false }),
      },
    ]),
  ],
])('%s', async (_, tool, args, summary, data) => {
  // A partial match, so further fields in the receipt do not fail a case.
  expect(await startRun().call(tool, args)).toMatchObject({ status: 'success', summary, data })
})

it('refuses a folder that is gone, and waits for the library of the project', async () => {
  const list = async (args = {}) => {
    const { status, summary } = await startRun().call('list_assets', args)
    return [status, summary]
  }
  // An unknown folder is refused instead of being answered with an empty list, which would look
  // like a folder without files.
  expect(await list({ folderId: 'x' })).toEqual(['invalid', 'The requested folder no longer exists.'])
  // Now the folders belong to one project and the library still to another, the state in the
  // middle of a switch.
  AssetOrganizationStore.setState({ projectId: 'last' })
  expect(await list()).toEqual(['invalid', 'Wait for this project library to finish loading.'])
  // Both stores name the same project again, so the call goes through.
  MediaLibraryStore.setState({ currentProjectId: 'last' })
  expect(await list()).toEqual(['success', '0 matching project assets.'])
})

it('describes the properties of one type', async () => {
  const { data } = await startRun().call('describe_properties', { itemType: 'audio' })
  const { properties, colors } = data as { properties: { key: string; itemTypes: string[] }[]; colors: [] }
  // Also makes sure that the list is not empty, since the check of every entry below would pass on
  // an empty one.
  expect(properties.map(({ key }) => key)).toContain('volume')
  expect(properties.every(({ itemTypes }) => itemTypes.includes('audio'))).toBe(true)
  expect(colors).toEqual([])
})

it('lists the lines that a clip shows, in times of its source', async () => {
  // At 30 frames a second the clip now shows seconds 2 to 5 of its source. The cue at 0 falls
  // outside, and the one at 3 starts one second into the clip, at frame 30, and ends at frame 60.
  ItemsStore.getState()._updateItem('interview', { sourceStart: 60, sourceEnd: 150 })
  const cue = (id: string, startSeconds: number) => {
    const times = { startSeconds, endSeconds: startSeconds + 1 }
    return { id, text: id, ...times, words: [{ id: `${id}-word`, text: id, ...times }] }
  }
  const transcript = { cues: [cue('before', 0), cue('hello', 3)], updatedAt: 0 }
  attachTranscriptCaptions([{ clipId: 'interview', transcript }])
  const receipt = await startRun().call('list_captions', { itemId: 'interview' })
  expect(receipt).toMatchObject({
    summary: 'Read 1 of 1 caption lines.',
    data: {
      cues: [
        {
          cueId: 'hello',
          startSeconds: 3,
          endSeconds: 4,
          fromFrame: 30,
          toFrame: 60,
          words: [{ wordId: 'hello-word' }],
        },
      ],
    },
  })
  // A clip without captions is refused, not read as zero lines.
  expect(await startRun().call('list_captions', { itemId: 'music' })).toMatchObject({ status: 'invalid' })
  const { data } = await startRun().call('list_caption_styles', {})
  // The styles need only contain this one, but the HTML looks must be exactly these three in this
  // order.
  expect(data).toMatchObject({
    styles: expect.arrayContaining([expect.objectContaining({ id: 'clean-highlight' })]),
    htmlLooks: [{ id: 'html-pop' }, { id: 'html-sweep' }, { id: 'html-kinetic' }],
  })
})
