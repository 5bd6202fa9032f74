import type { EditGuard } from '@/base/abort-guard'
import { readVisionFile, writeVisionFile } from '@/storage/workspace/vision-files'
import {
  type MatteManifest,
  matteChunkName,
  type ResultPlace,
  type VisionReading,
} from '@/storage/workspace/vision-format'

/** What Apple Vision found. */
export async function readVisionReading({ mediaId, key }: ResultPlace): Promise<VisionReading | null> {
  const file = await readVisionFile(mediaId, key, 'landmarks.json')
  return file && JSON.parse(await file.text())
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
    await this.write('manifest.json', JSON.stringify(manifest))
  }

  private write(name: string, data: ArrayBuffer | string): Promise<void> {
    return writeVisionFile(this.place.mediaId, this.place.key, name, data, this.guard)
  }
}
