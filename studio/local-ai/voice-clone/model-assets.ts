import {
  isManagedModelPath,
  normalizeRelativePath,
  readBufferFromManagedPath,
  readTextFromManagedPath,
} from './model-store'

interface AssetPath {
  rootPath: string
  relativePath: string
}

/** Reads the files of a model in place of the model store and the network. */
export interface AssetReader {
  readText?(path: AssetPath): Promise<string>
  readBuffer?(path: AssetPath): Promise<ArrayBuffer>
}

/** The files of one model: stored on this device, or in a folder that an address or a path names. */
export class ModelAssets {
  constructor(
    private readonly rootPath: string,
    private readonly reader: AssetReader,
  ) {}

  async readText(path: string): Promise<string> {
    const { rootPath, reader } = this
    const relativePath = normalizeRelativePath(path)
    if (reader.readText) return reader.readText({ rootPath, relativePath })
    if (isManagedModelPath(rootPath)) return readTextFromManagedPath(rootPath, relativePath)
    return (await fetchAsset(rootPath, relativePath)).text()
  }

  async readBuffer(path: string): Promise<Uint8Array<ArrayBuffer>> {
    const { rootPath, reader } = this
    const relativePath = normalizeRelativePath(path)
    if (reader.readBuffer) return new Uint8Array(await reader.readBuffer({ rootPath, relativePath }))
    if (isManagedModelPath(rootPath)) {
      return new Uint8Array(await readBufferFromManagedPath(rootPath, relativePath))
    }
    return new Uint8Array(await (await fetchAsset(rootPath, relativePath)).arrayBuffer())
  }

  async readJson<Content>(path: string): Promise<Content> {
    return JSON.parse(await this.readText(path))
  }
}

/** The folder as a person may have pasted it, in quotes and with a slash at its end. */
export function normalizeLocalDirectoryPath(path: string): string {
  const folder = path
    .trim()
    .replace(/^"(.*)"$/, '$1')
    .trim()
  if (folder === '') throw new Error('Enter a local browser ONNX model root path first.')
  return folder.replace(/[\\/]+$/, '')
}

/** An address that ends in a slash, from an address, a drive's path or an absolute path. */
export function assetRootPathToUrl(rootPath: string): string {
  const path = normalizeLocalDirectoryPath(rootPath).replaceAll('\\', '/')
  if (/^[a-z][a-z0-9+.-]*:\/\//i.test(path)) return `${path}/`
  const encoded = encodeURI(path).replace(/[?#]/g, encodeURIComponent)
  if (/^[a-z]:\//i.test(path)) return `file:///${encoded}/`
  if (path.startsWith('/')) return `file://${encoded}/`
  throw new Error(`Unsupported local path format: ${rootPath}`)
}

async function fetchAsset(rootPath: string, relativePath: string): Promise<Response> {
  const address = new URL(relativePath, assetRootPathToUrl(rootPath)).href
  const response = await fetch(address, { cache: 'no-store' })
  if (!response.ok) throw new Error(`Failed to read ${address} (status=${response.status})`)
  return response
}
