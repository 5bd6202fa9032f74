/*
 * Checks writing subtitle files, reading subtitle tracks out of a film and placing such a track on
 * the timeline. The films are built byte by byte from small helpers, each element being an id, a
 * length and its data, and are then handed to the reader as a Blob. Expected texts use the
 * captions' own markup, such as `{\an8}` for the place and `<b>` for bold. The last test works on
 * the shared editor stores, which it fills first.
 */
import { zlibSync } from 'fflate'
import { describe, expect, it, vi } from 'vitest'
import { stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { MediaMetadata } from '@/storage/records'
import {
  insertEmbeddedSubtitleTrack,
  readEmbeddedSubtitleTracks,
  writeSrt,
  writeWebVtt,
} from './subtitle-files'

const cue = (startSeconds: number, endSeconds: number, text: string) => ({ startSeconds, endSeconds, text })

it('writes the lines that say something, in their order', () => {
  // Lines are sorted by start, and those without length or text fall out before numbering. A start
  // of -1 becomes 0 and 0.0005 s rounds to 1 ms; 3725.5 s is 1 h 2 min 5.5 s, and 360000 s shows
  // that hours may take three digits.
  const cues = [cue(3725.5, 360000, ' late '), cue(-1, 0.0005, 'early'), cue(2, 2, 'no time'), cue(3, 4, ' ')]
  expect(writeSrt(cues)).toBe(
    '1\n00:00:00,000 --> 00:00:00,001\nearly\n\n2\n01:02:05,500 --> 100:00:00,000\nlate',
  )
  expect(writeWebVtt(cues.slice(0, 1))).toBe('WEBVTT\n\n01:02:05.500 --> 100:00:00.000\nlate')
  expect([writeSrt([]), writeWebVtt([])]).toEqual(['', 'WEBVTT\n\n'])
  // A blank line inside a text would end the cue early, so it is removed. WebVTT needs `<` and `&`
  // escaped, whereas SRT keeps them as they are.
  const marked = [cue(0, 1, 'I <3 you\n \n& me')]
  expect(writeSrt(marked)).toMatch(/I <3 you\n& me$/)
  expect(writeWebVtt(marked)).toMatch(/I &lt;3 you\n&amp; me$/)
  // A tag that captions know stays markup; an unknown one is escaped and shown as text.
  expect(writeWebVtt([cue(0, 1, '<i>far</i> <off>')])).toMatch(/<i>far<\/i> &lt;off&gt;$/)
})

describe('subtitles inside a film', () => {
  const text = (value: string) => new TextEncoder().encode(value)
  const joined = (parts: (Uint8Array | number[])[]) => Uint8Array.from(parts.flatMap((part) => [...part]))
  // Writes the highest byte first: 500 in two bytes is 1 and 244, as 1 * 256 + 244 = 500.
  const number = (value: number, bytes = 4) =>
    Uint8Array.from({ length: bytes }, (_, at) => Math.floor(value / 256 ** (bytes - 1 - at)) % 256)
  // An id already carries its length in its leading bits, so it is written as it stands: 0xa3
  // takes one byte, 0x22b59c three.
  const idBytes = (id: number) => number(id, Math.ceil(id.toString(16).length / 2))
  const element = (id: number, ...parts: (Uint8Array | number[])[]) => {
    const data = joined(parts)
    // The leading bit pattern of 0x10 announces a length of four bytes, this one included, so the
    // three that follow can hold sizes below 16 MB.
    return joined([idBytes(id), [0x10], number(data.length, 3), data])
  }
  /** Of a length that its recorder didn't know. */
  const openElement = (id: number, ...parts: Uint8Array[]) => joined([idBytes(id), [0xff], ...parts])
  const track = (id: number, codec: string, ...fields: Uint8Array[]) =>
    element(0xae, element(0xd7, [id]), element(0x83, [17]), element(0x86, text(codec)), ...fields)
  // A block starts with its track number, marked by the high bit, then a time of two bytes
  // relative to its cluster and a byte of flags. The payload fills the rest.
  const block = (id: number, time: number, payload: Uint8Array) =>
    joined([[0x80 + id], number(time, 2), [0], payload])
  // The outer element has an open length, so its parts simply run to the end of the Blob.
  const file = (...parts: Uint8Array[]) =>
    new Blob([element(0x1a45dfa3, [0]), openElement(0x18538067, ...parts)] as Uint8Array<ArrayBuffer>[])

  it('are read with their times, marks and languages', async () => {
    // The first track switches its default flag off and is merely named 'Forced', which must not
    // make it forced. The second leaves out language and flag, and so comes back as 'und' and
    // default.
    const tracks = element(
      0x1654ae6b,
      track(
        1,
        'S_TEXT/UTF8',
        element(0x88, [0]),
        element(0x22b59c, text('ger')),
        element(0x536e, text('Forced')),
      ),
      track(2, 'S_TEXT/ASS', element(0x23e383, number(2e9))),
      track(3, 'S_HDMV/PGS'),
    )
    // Block times add to the cluster's 10,000 ms: 500 gives 10.5 s, and a duration of 1500 ends it
    // at 12 s. 'zwei' has no duration and gets three seconds. The script's event has eight fields
    // before its text, whose own comma must survive.
    const cluster = element(
      0x1f43b675,
      element(0xe7, number(10_000)),
      element(0xa0, element(0xa1, block(1, 500, text('eins'))), element(0x9b, number(1500))),
      element(0xa3, block(1, 3000, text('zwei'))),
      element(0xa3, block(2, 0, text('0,0,Default,,0,0,0,,{\\an8\\b1}up,\\Nthere'))),
      element(0xa3, block(3, 0, text('picture'))),
    )
    const [german, script, ...others] = await readEmbeddedSubtitleTracks(file(tracks, cluster))
    expect(others).toEqual([])
    expect(german).toMatchObject({ language: 'ger', name: 'Forced', default: false, forced: false })
    expect(german!.cues).toEqual([
      { id: 'embedded-1-1', ...cue(10.5, 12, 'eins') },
      { id: 'embedded-1-2', ...cue(13, 16, 'zwei') },
    ])
    // The default duration is stored in nanoseconds, so 2e9 gives the 2 s by which the script's
    // line ends at 12.
    expect(script).toMatchObject({ language: 'und', default: true, defaultDurationSeconds: 2 })
    expect(script!.cues).toEqual([{ id: 'embedded-2-1', ...cue(10, 12, '{\\an8}<b>up,\nthere</b>') }])
  })

  // Entities are decoded once, so `&amp;lt;` shows as `&lt;`, and unknown ones stay as written.
  // Where a decoded `<` stands before a letter, an invisible joiner (U+2060) keeps the text from
  // being taken for a tag. A tag that never closes swallows the rest of the line.
  it.each([
    ['Salt &amp; pepper', 'Salt & pepper'],
    ['&#39;So&#x2026;&#39; &quot;no&quot; &#60;i>', '\'So…\' "no" <\u2060i>'],
    ['<00:01.000>Hee!<00:01.500> Hee!', 'Hee! Hee!'],
    ["<v.loud Bob>It's <i.soft>blue</i> &amp;lt;", "It's <i>blue</i> &lt;"],
    ["so <v It's a blue apple tree!", 'so'],
    ['&lt;b&gt; &copy; &eacute; &none;', '<\u2060b> © é &none;'],
  ])('in WebVTT say what players show for %s', async (stored, shown) => {
    const codecs = ['S_TEXT/WEBVTT', 'D_WEBVTT/SUBTITLES']
    const tracks = element(0x1654ae6b, ...codecs.map((codec, at) => track(at + 1, codec)))
    // The second codec keeps a name and a line of settings in front of the text, and neither may
    // show up in it.
    const payloads = [stored, `name\nalign:start\n${stored}`].map((payload, at) =>
      element(0xa3, block(at + 1, 0, text(payload))),
    )
    const found = await readEmbeddedSubtitleTracks(
      file(tracks, element(0x1f43b675, element(0xe7, [0]), ...payloads)),
    )
    expect(found.map(({ cues }) => cues[0]?.text)).toEqual([shown, shown])
  })

  // Colours are written blue first, so `&HFF&` is red, and `\bord2` must not pass for bold.
  // Drawings between `\p1` and `\p0` vanish, as does an animation with the `\b1` inside it. A
  // place in the line beats that of its style: `\an5` wins over the 8 of 'Sign'.
  it.each([
    [
      'ASS',
      'Default',
      '{\\i1}far{\\i0} {\\bord2\\c&HFF&}red{\\r} {a note}away',
      '<i>far</i> <font color="#FF0000">red</font> away',
    ],
    ['ASS', 'Sign', 'Exit', '{\\an8}<i>Exit</i>'],
    [
      'ASS',
      'Sign',
      '{\\p1}m 0 0 l 9 9{\\p0\\t(0,9,\\b1\\clip(1,2))\\an5\\pos(1,2)}Gate',
      '{\\an5}<i>Gate</i>',
    ],
    ['UTF8', '', '{\\an8\\i1}up', '{\\an8}<i>up</i>'],
  ])('in %s, style "%s", keep the looks and places of %s', async (codec, style, stored, shown) => {
    // The Format line has to come first, as it tells which column holds which value. 'Sign' is
    // italic and stands at place 8, 'Default' is upright at the usual place 2.
    const styles = ['Format: Name, Italic, Alignment', 'Style: Default,0,2', 'Style: Sign,-1,8'].join('\r\n')
    const payload = codec === 'ASS' ? `0,0,${style},,0,0,0,,${stored}` : stored
    const found = await readEmbeddedSubtitleTracks(
      file(
        element(0x1654ae6b, track(1, `S_TEXT/${codec}`, element(0x63a2, text(styles)))),
        element(0x1f43b675, element(0xe7, [0]), element(0xa3, block(1, 0, text(payload)))),
      ),
    )
    expect(found[0]!.cues.map((line) => line.text)).toEqual([shown])
  })

  it('stand where WebVTT puts them, and say something', async () => {
    // One codec keeps the settings beside the block, the other inside its payload. `line:0` gives
    // the top, 50% the middle and 90% the usual place without a mark; the line with nothing but a
    // blank in its tags is dropped.
    const settings = (value: string) => element(0x75a1, element(0xa6, element(0xa5, text(`${value}\nname`))))
    const group = (id: number, stored: string, ...more: Uint8Array[]) =>
      element(0xa0, element(0xa1, block(id, 0, text(stored))), ...more)
    const cluster = element(
      ...([
        0x1f43b675,
        element(0xe7, [0]),
        group(1, 'top', settings('line:0')),
        group(1, '<i> </i>'),
      ] as const),
      ...[group(1, 'low', settings('line:90%')), group(2, 'name\nline:50% align:start\nmiddle')],
    )
    const tracks = element(0x1654ae6b, track(1, 'S_TEXT/WEBVTT'), track(2, 'D_WEBVTT/SUBTITLES'))
    const found = await readEmbeddedSubtitleTracks(file(tracks, cluster))
    expect(found.flatMap(({ cues }) => cues.map((line) => line.text))).toEqual([
      ...['{\\an8}top', 'low', '{\\an5}middle'],
    ])
  })

  it('have the times that WebVTT gives single words', async () => {
    // In the first track times count from the start of the block, in the second from the start of
    // the film: 00:01 and 01:01 both mean second 61.
    const line = '<00:00:01.000><c> what a</c>'
    const tracks = element(0x1654ae6b, track(1, 'S_TEXT/WEBVTT'), track(2, 'D_WEBVTT/SUBTITLES'))
    const lasting = (id: number, stored: string) =>
      element(0xa0, element(0xa1, block(id, 0, text(stored))), element(0x9b, number(4000)))
    const cluster = element(
      0x1f43b675,
      element(0xe7, number(60_000)),
      lasting(1, `So${line}<00:00:03.000> &lt;3`),
      lasting(2, `\n\nSo${line.replace('00:01', '01:01')}<01:03.000> &lt;3`),
    )
    const found = await readEmbeddedSubtitleTracks(file(tracks, cluster))
    for (const { cues } of found) {
      expect(cues[0]!.text).toBe('So what a <\u20603')
      // 'what' and 'a' share the two seconds from 61 to 63 by their letters plus one each, 5 to 2,
      // so 'what' ends at 61 + 10/7, about 62.43.
      expect(cues[0]!.words!.map((word) => [word.text, word.startSeconds, word.endSeconds])).toEqual([
        ['So', 60, 61],
        ['what', 61, expect.closeTo(62.43, 2)],
        ['a', expect.closeTo(62.43, 2), 63],
        ['<\u20603', 63, 64],
      ])
    }
  })

  it('cost a file without any, or a long recording, few reads', async () => {
    // The blocks follow an open cluster and so belong to it, as no length says where it ends.
    const recording = (codec: string) =>
      file(
        element(0x1654ae6b, track(1, codec)),
        openElement(0x1f43b675, element(0xe7, number(0))),
        ...Array.from({ length: 500 }, (_, at) => element(0xa3, block(1, at, text(`${at}`)))),
      )
    const slices = vi.spyOn(Blob.prototype, 'slice')
    expect((await readEmbeddedSubtitleTracks(recording('S_TEXT/UTF8')))[0]!.cues).toHaveLength(500)
    expect(await readEmbeddedSubtitleTracks(recording('S_HDMV/PGS'))).toEqual([])
    // The limit covers both films together, so 500 blocks cannot each cost a read of their own.
    expect(slices.mock.calls.length).toBeLessThan(20)
    slices.mockRestore()
  })

  it('are read from packed blocks and from clusters that a recorder left open', async () => {
    // The nested elements declare that the track's blocks are compressed; the payloads below are
    // packed with zlib to match.
    const packed = element(0x6d80, element(0x6240, element(0x5034, element(0x4254, [0]))))
    const tracks = element(0x1654ae6b, track(1, 'S_TEXT/UTF8', packed))
    const cluster = (time: number, line: string) =>
      openElement(0x1f43b675, element(0xe7, number(time)), element(0xa3, block(1, 0, zlibSync(text(line)))))
    // The first cluster ends where the next begins, and the second line must take its time from
    // the new cluster: 5 s, not 0.
    const [found] = await readEmbeddedSubtitleTracks(file(tracks, cluster(0, 'one'), cluster(5000, 'two')))
    expect(found!.cues.map(({ startSeconds, text: line }) => [startSeconds, line])).toEqual([
      [0, 'one'],
      [5, 'two'],
    ])
  })

  it('cost no cluster where there are none, and no further step once aborted', async () => {
    const progress: object[] = []
    const cluster = element(0x1f43b675, element(0xe7, [0]))
    const empty = file(element(0x1654ae6b), cluster)
    await readEmbeddedSubtitleTracks(empty, { onProgress: (step) => progress.push(step) })
    // With no track to read, one step reports the whole size as done, and the cluster is not
    // counted.
    expect(progress).toEqual([{ bytesRead: empty.size, totalBytes: empty.size, clusters: 0 }])
    // Something that is no film gives an empty list, while an abort rejects.
    expect(await readEmbeddedSubtitleTracks(new Blob(['no film at all']))).toEqual([])
    await expect(readEmbeddedSubtitleTracks(empty, { signal: AbortSignal.abort() })).rejects.toMatchObject({
      name: 'AbortError',
      message: 'aborted',
    })
  })
})

it('puts the lines of a track over the clips that play them, in one step', () => {
  // Both clips start 30 frames into the film, at second 1. The line from 0 to 0.5 s is therefore
  // never played, and the one at 2 s falls 30 frames after each clip's start: at 30 and at 120.
  const clip = (id: string, from: number) =>
    makeClip(id, 'V1', from, from + 60, { mediaId: 'film', sourceStart: 30, sourceFps: 30 })
  fillTimeline({
    items: [clip('a', 0), clip('b', 90), makeClip('other', 'V1', 200, 260, { mediaId: 'else' })],
  })
  const cues = [cue(0, 0.5, 'before'), cue(2, 2.5, 'shown')].map((line, at) => ({ id: `${at}`, ...line }))
  const track = {
    trackNumber: 3,
    codecId: 'S_TEXT/UTF8',
    language: 'und',
    default: false,
    forced: false,
    cues,
  }
  const result = insertEmbeddedSubtitleTrack({ id: 'film' } as MediaMetadata, track)
  // Without a name, the label is made of the track number and the last part of the codec.
  expect(result).toEqual({ insertedItemCount: 2, trackLabel: 'Track 3 · UTF8' })
  const added = ItemsStore.getState().items.filter(({ type }) => type === 'subtitle')
  expect(added.map(({ from, durationInFrames }) => [from, durationInFrames])).toEqual([
    [30, 15],
    [120, 15],
  ])
  expect(new Set(added.map(({ trackId }) => trackId)).size).toBe(1)

  // A second language stands above the first.
  insertEmbeddedSubtitleTrack({ id: 'film' } as MediaMetadata, { ...track, name: 'Deutsch' })
  const heights = ItemsStore.getState().items.flatMap((item) =>
    item.type === 'subtitle' ? item.transform!.y : [],
  )
  expect(heights.slice(0, 2)).toEqual(added.map((item) => item.transform!.y))
  // The step upwards is 13% of the height: 0.13 * 1080 = 140.4, rounded up to 141.
  expect(new Set(heights.slice(2))).toEqual(new Set([heights[0]! - Math.ceil(0.13 * 1080)]))
  // One undo for each insertion brings back the three clips, however many lines an insertion
  // added.
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect(ItemsStore.getState().items).toHaveLength(3)
  const unplaced = { id: 'unplaced', fileName: 'talk.mkv' } as MediaMetadata
  // No clip on the timeline plays this film, so there is no place for the lines and the call
  // throws.
  expect(() => insertEmbeddedSubtitleTrack(unplaced, track)).toThrow()
})
