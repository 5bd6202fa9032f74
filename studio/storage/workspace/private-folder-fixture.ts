/** For tests: a fresh folder of the browser's private storage. */
export async function makeTestFolder(): Promise<FileSystemDirectoryHandle> {
  const privateStorage = await navigator.storage.getDirectory()
  return privateStorage.getDirectoryHandle(`test-${crypto.randomUUID()}`, { create: true })
}

type Step = 'createFile' | 'createWritable' | 'write' | 'close' | 'move'

/**
 * Lets the next steps of writing run and breaks the one with this number (from 0): it throws, or, as when the
 * page dies, never ends. Half of the bytes of a broken `write` still arrive.
 */
export function breakWriteAtStep(
  number: number,
  way: 'fail' | 'die',
): { wasReached(): boolean; restore(): void } {
  let count = 0
  const restores: (() => void)[] = []

  const wrap = (prototype: object, method: string, step: Step, counts: (args: unknown[]) => boolean) => {
    const target = prototype as Record<string, (...args: unknown[]) => Promise<unknown>>
    const original = target[method]!
    target[method] = async function (this: unknown, ...args: unknown[]) {
      if (!counts(args) || count++ !== number) return original.apply(this, args)
      if (step === 'write') {
        const part = args[0] as Blob
        await original.call(this, part.slice(0, Math.floor(part.size / 2)))
      }
      if (way === 'die') return new Promise(() => {})
      throw new DOMException(`broken at ${step}`, 'QuotaExceededError')
    }
    restores.push(() => {
      target[method] = original
    })
  }

  const always = () => true
  const creates = (args: unknown[]) => (args[1] as { create?: boolean } | undefined)?.create === true
  wrap(FileSystemDirectoryHandle.prototype, 'getFileHandle', 'createFile', creates)
  wrap(FileSystemFileHandle.prototype, 'createWritable', 'createWritable', always)
  wrap(FileSystemWritableFileStream.prototype, 'write', 'write', always)
  wrap(FileSystemWritableFileStream.prototype, 'close', 'close', always)
  if ('move' in FileSystemFileHandle.prototype) wrap(FileSystemFileHandle.prototype, 'move', 'move', always)

  return {
    wasReached: () => count > number,
    restore: () => {
      for (const restore of restores) restore()
    },
  }
}
