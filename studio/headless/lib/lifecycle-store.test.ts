/*
 * The tests drive the store against real folders on disk, so what counts is which files stand
 * there after each call. Most of them stage a small file, commit it with a fixed probe result and
 * then compare folder listings or the returned item. The rest check the naming rule, the atomic
 * write underneath, and the sources that staging refuses.
 */
import { readdirSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import type { MediaMetadata } from '@/storage/records'
import {
  atomicWriteFile,
  commitStagedMedia,
  getMediaResource,
  rollbackStagedMedia,
  sanitizeFileName,
  stageLocalMedia,
} from './lifecycle-store'
import { resolveMediaFile } from './workspace'
import { makeFolder } from './workspace-fixture'

/**
 * Stands in for what reading the medium would yield. Committing takes it as given, so four bytes
 * of text can pass for a video here.
 */
const probe = {
  mimeType: 'video/mp4',
  metadata: { duration: 2, width: 64, height: 36, fps: 25, codec: 'avc' } as MediaMetadata,
}

// A name of nothing but blanks and dots falls back to a fixed one, and a name that the library
// wouldn't take for a source gets a prefix. In the last row the 4 characters of ".mp4" leave 196
// of the 200 for the stem.
it.each([
  [' ...', 'source.bin'],
  ['a:b?.mp4', 'a_b_.mp4'],
  ['clip.mp4. ', 'clip.mp4'],
  ['metadata.json', 'source-metadata.json'],
  ['Thumbnail.JPG', 'source-Thumbnail.JPG'],
  ['.hidden.mp4', 'source-.hidden.mp4'],
  [`${'a'.repeat(300)}.mp4`, `${'a'.repeat(196)}.mp4`],
])('keeps a file called %j as %s', (name, kept) => {
  expect(sanitizeFileName(name)).toBe(kept)
})

it('leaves a file as it was when a write is given up', async () => {
  const folder = makeFolder({ 'record.json': 'old' })
  const file = join(folder, 'record.json')
  // Runs when the temporary file is already written, so the listing below also proves that it is
  // removed again.
  const beforeCommit = async () => {
    throw new Error('changed meanwhile')
  }
  await expect(atomicWriteFile(file, Buffer.from('new'), { beforeCommit })).rejects.toThrow('changed')
  expect([readFileSync(file, 'utf8'), readdirSync(folder)]).toEqual(['old', ['record.json']])
  await atomicWriteFile(file, Buffer.from('new'))
  expect([readFileSync(file, 'utf8'), readdirSync(folder)]).toEqual(['new', ['record.json']])
})

it('takes away what killed processes left, and nothing else', async () => {
  // Stands for a process that no longer runs. The parent process stands for another one that still
  // does.
  const dead = 999_999_999
  const workspace = makeFolder({
    'clip.mp4': 'film',
    [`.record.json.${dead}.1.tmp`]: 'half',
    [`.record.json.${process.ppid}.1.tmp`]: 'half',
    [`.other.json.${dead}.1.tmp`]: 'half',
    'media/killed/film.mp4': 'fi',
    'media/killed/.unfinished': String(dead),
    'media/copying/film.mp4': 'fi',
    'media/copying/.unfinished': String(process.ppid),
    'media/of-a-page/.unfinished': '',
    'media/whole/.unfinished': String(dead),
    'media/whole/metadata.json': {},
  })
  // Only the temporary file of record.json with the dead number goes. The one for other.json
  // stays, since a write clears up after its own target alone.
  await atomicWriteFile(join(workspace, 'record.json'), Buffer.from('new'))
  expect(
    readdirSync(workspace)
      .filter((name) => name.startsWith('.'))
      .sort(),
  ).toEqual([`.other.json.${dead}.1.tmp`, `.record.json.${process.ppid}.1.tmp`])
  // Staging clears the media folder first. "killed" goes because its process is gone and it has no
  // record; "whole" names the same process but has its record, and the process of "copying" still
  // runs.
  const staged = await stageLocalMedia(workspace, join(workspace, 'clip.mp4'), 'clip')
  expect(readdirSync(join(workspace, 'media')).sort()).toEqual(['clip', 'copying', 'of-a-page', 'whole'])
  // The mark stays through staging and goes only with the commit, which puts the record in its
  // place.
  expect(readdirSync(staged.dir).sort()).toEqual(['.unfinished', 'clip.mp4'])
  await commitStagedMedia(staged, probe, { workspace })
  expect(readdirSync(staged.dir).sort()).toEqual(['clip.mp4', 'metadata.json'])
})

it('brings a file into the library and links it to its project', async () => {
  const workspace = makeFolder({
    'what?.MP4': 'film',
    'projects/p/project.json': { id: 'p' },
    'projects/old/media-links.json': { version: '1.0', mediaIds: ['clip'] },
    'projects/damaged/media-links.json': 'no JSON',
  })
  const staged = await stageLocalMedia(workspace, join(workspace, 'what?.MP4'), 'clip')
  // "old" lists the medium as a plain string and counts like the entry that is added for "p". The
  // unreadable list of "damaged" must not make the call fail.
  const item = await commitStagedMedia(staged, probe, { workspace, projectId: 'p' })
  expect(item).toMatchObject({
    sourceAvailable: true,
    projectIds: ['old', 'p'],
    metadata: { fileName: 'what?.MP4', fileSize: 4, storageType: 'workspace', fps: 25 },
  })
  // The record keeps the name that the user gave, while the file on disk has the sanitized one.
  expect(resolveMediaFile(workspace, 'clip')).toMatch(/media\/clip\/what_\.MP4$/)
  await expect(stageLocalMedia(workspace, join(workspace, 'what?.MP4'), 'clip')).rejects.toThrow('exists')
})

it('tells of videos alone whether their streams can be decoded', async () => {
  const workspace = makeFolder({ 'a.png': 'picture' })
  const facts = { audioCodecSupported: true, videoCodecSupported: true }
  const fieldsOf = async (mimeType: string) => {
    // Without an id each call gets a random one, so the same picture can be staged twice. The type
    // given to the commit decides which fields are kept, not the file's extension.
    const staged = await stageLocalMedia(workspace, join(workspace, 'a.png'))
    const metadata = { ...probe.metadata, ...facts }
    return (await commitStagedMedia(staged, { mimeType, metadata }, { workspace })).metadata
  }
  expect(await fieldsOf('video/mp4')).toMatchObject(facts)
  expect(await fieldsOf('image/png')).not.toHaveProperty('audioCodecSupported')
})

it('loses no link when several imports end at once', async () => {
  const workspace = makeFolder({ 'a.mp3': 'sound', 'projects/p/project.json': { id: 'p' } })
  // All eight add to the same media-links.json. Without a lock around reading and writing, the
  // last writer would drop the entries of the others.
  const ids = Array.from({ length: 8 }, (_, index) => `sound-${index}`)
  await Promise.all(
    ids.map(async (id) => {
      const staged = await stageLocalMedia(workspace, join(workspace, 'a.mp3'), id)
      await commitStagedMedia(staged, probe, { workspace, projectId: 'p' })
    }),
  )
  for (const id of ids) expect((await getMediaResource(workspace, id)).projectIds).toEqual(['p'])
  // Neither a temporary file nor a lock may remain beside the list.
  expect(readdirSync(join(workspace, 'projects/p')).sort()).toEqual(['media-links.json', 'project.json'])
})

it('refuses what is no medium and leaves nothing behind', async () => {
  const workspace = makeFolder({ 'empty.mp4': '', 'notes.txt': 'text', 'clip.mp4': 'film', 'big.json': '{}' })
  symlinkSync(join(workspace, 'clip.mp4'), join(workspace, 'link.mp4'))
  // One byte over the limit for Lottie files. The size is judged before any content, so stretching
  // the file is enough.
  truncateSync(join(workspace, 'big.json'), 50 * 1024 ** 2 + 1)
  // The "." is the workspace folder itself, which is refused like the link because it is no
  // regular file.
  const refusals = { 'empty.mp4': 413, 'notes.txt': 415, 'link.mp4': 400, 'big.json': 413, '.': 400 }
  for (const [name, statusCode] of Object.entries(refusals)) {
    const staging = stageLocalMedia(workspace, join(workspace, name))
    await expect(staging, name).rejects.toMatchObject({ statusCode })
  }
  await expect(stageLocalMedia(workspace, join(workspace, 'clip.mp4'), '../out')).rejects.toMatchObject({
    code: 'INVALID_ID',
  })
  const staged = await stageLocalMedia(workspace, join(workspace, 'clip.mp4'))
  await rollbackStagedMedia(staged)
  // The refused sources never got a folder, and the rollback removes the one that was staged. The
  // media folder itself remains.
  expect(readdirSync(join(workspace, 'media'))).toEqual([])
})
