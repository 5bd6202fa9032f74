import type { EditGuard } from '@/base/abort-guard'
import type { VisionJob } from '@/document/records'
import { registerExportMattes } from '@/media/export/mattes'
import type { StoredMatte } from '@/media/records'
import { readVisionFile, writeVisionFile } from '@/storage/workspace/vision-files'
import {
  type MatteManifest,
  matteChunkCount,
  matteChunkName,
  storedResultId,
  type VisionReading,
} from '@/storage/workspace/vision-format'

export type ResultPlace = Pick<VisionJob, 'mediaId' | 'key'>

const MANIFEST = 'manifest.json'

/** Null while there is no whole result. */
export async function readManifest({ mediaId, key }: ResultPlace): Promise<MatteManifest | null> {
  const file = await readVisionFile(mediaId, key, MANIFEST)
  return file && JSON.parse(await file.text())
}

/** What Apple Vision found. */
export async function readVisionReading({ mediaId, key }: ResultPlace): Promise<VisionReading | null> {
  const file = await readVisionFile(mediaId, key, 'landmarks.json')
  return file && JSON.parse(await file.text())
}

export async function readStoredMatte(place: ResultPlace): Promise<StoredMatte | null> {
  const manifest = await readManifest(place)
  if (!manifest) return null
  const names = Array.from({ length: matteChunkCount(manifest) }, (_, index) => matteChunkName(index))
  const files = await Promise.all(names.map((name) => readVisionFile(place.mediaId, place.key, name)))
  const present = files.filter((file) => file !== null)
  if (present.length < files.length) return null
  const chunks = await Promise.all(present.map(async (file) => new Uint8Array(await file.arrayBuffer())))
  return { manifest, chunks }
}

/** Preview and export draw the matte, or the fill of one, from now on. */
export async function showStoredMatte(place: ResultPlace): Promise<MatteManifest | null> {
  const matte = await readStoredMatte(place)
  if (!matte) return null
  const entry = new Map([[storedResultId(place), matte]])
  registerExportMattes(matte.manifest.matteKey ? { objectFills: entry } : { subjectMattes: entry })
  return matte.manifest
}

/** Takes chunks in the order in which they come; the manifest comes last and makes them a result. */
export class ResultWriter {
  private writing: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly place: ResultPlace,
    private readonly guard: EditGuard,
  ) {}

  addChunk(index: number, bytes: Uint8Array<ArrayBuffer>): void {
    this.writing = this.writing.then(() => this.write(matteChunkName(index), bytes.buffer))
    // Whoever finishes the result hears of it.
    this.writing.catch(() => {})
  }

  async finish(manifest: MatteManifest): Promise<void> {
    await this.writing
    await this.write(MANIFEST, JSON.stringify(manifest))
  }

  private write(name: string, data: ArrayBuffer | string): Promise<void> {
    return writeVisionFile(this.place.mediaId, this.place.key, name, data, this.guard)
  }
}
