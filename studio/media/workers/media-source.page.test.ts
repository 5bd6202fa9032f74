/*
 * Opens test sounds through the two source functions and lets the container reader measure them.
 * The first test tells the candidates apart by length: the blob holds 2 seconds and the stored
 * file 1, so the duration shows which was read. The second looks for the first loud sample and
 * wants it at time zero in both formats.
 */
import { ALL_FORMATS, AudioSampleSink, Input, type Source } from 'mediabunny'
import { expect, it } from 'vitest'
import { ObjectUrlRegistry } from '@/storage/library/object-urls'
import { makeTestFolder } from '@/storage/workspace/private-folder-fixture'
import { makeTestSound } from '../media-fixture'
import { mediaSourceOfUrl, mediaSourceOfWorker } from './media-source'

const durationOf = (source: Source) => new Input({ source, formats: ALL_FORMATS }).computeDuration()

it('opens a medium by its address, its file or its fallback', async () => {
  const sound = await makeTestSound({ seconds: 2, format: 'wav' })
  const url = URL.createObjectURL(sound)
  expect(await durationOf(mediaSourceOfUrl(url))).toBe(2)
  expect(() => mediaSourceOfWorker(url)).toThrow('not registered in this worker')

  const fileHandle = await (await makeTestFolder()).getFileHandle('sound.wav', { create: true })
  const stream = await fileHandle.createWritable()
  await stream.write(await makeTestSound({ seconds: 1, format: 'wav' }))
  await stream.close()
  expect(await durationOf(mediaSourceOfWorker(url, { metadata: { fileHandle } }))).toBe(1)
  // A handle whose file cannot be opened: with a fallback the 2-second blob is read instead,
  // without one the error comes through.
  const lost = { getFile: () => Promise.reject(new Error('moved')) } as FileSystemFileHandle
  const options = { metadata: { fileHandle: lost } }
  expect(await durationOf(mediaSourceOfWorker(url, { ...options, fallbackBlob: sound }))).toBe(2)
  await expect(durationOf(mediaSourceOfWorker(url, options))).rejects.toThrow('moved')
  ObjectUrlRegistry.register(url, sound)
  expect(await durationOf(mediaSourceOfWorker(url))).toBe(2)
  ObjectUrlRegistry.unregister(url)
})

it.each(['wav', 'mp3'] as const)('knows at which sample the sound of a %s begins', async (format) => {
  const file = await makeTestSound({ seconds: 1, format })
  const input = new Input({ source: mediaSourceOfWorker(file), formats: ALL_FORMATS })
  const track = (await input.getPrimaryAudioTrack())!
  for await (const sample of new AudioSampleSink(track).samples()) {
    const samples = new Float32Array(sample.numberOfFrames)
    sample.copyTo(samples, { planeIndex: 0, format: 'f32-planar' })
    const beep = samples.findIndex((value) => Math.abs(value) > 0.25)
    const time = sample.timestamp + beep / sample.sampleRate
    sample.close()
    // Without a loud sample findIndex gives -1, and the time worked out from that means nothing.
    if (beep < 0) continue
    expect(Math.abs(time)).toBeLessThan(0.0005)
    return
  }
  // Reached only if no piece was loud, so that a silent file fails.
  expect.unreachable()
})
