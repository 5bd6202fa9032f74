/*
 * Serves media by id to a page from another origin. A request passes the loopback server's checks,
 * then the origin check here; its id is taken from the path, turned into a file by the caller's
 * map or function, and sent with a type chosen by extension.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { extname } from 'node:path'
import { assertSinglePathComponent, HttpError, serveFile } from './http-security'
import { type FileResolver, type LoopbackServer, startLoopbackServer } from './loopback-server'

export type MediaServer = LoopbackServer & { url(mediaId: string): string }

/**
 * Keys are lower case with the dot, as `mediaContentType` looks them up.
 */
const MEDIA_TYPES: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.apng', 'image/apng'],
  ['.webp', 'image/webp'],
  ['.mp4', 'video/mp4'],
  ['.m4v', 'video/mp4'],
  ['.mov', 'video/quicktime'],
  ['.mkv', 'video/x-matroska'],
  ['.webm', 'video/webm'],
  ['.mp3', 'audio/mpeg'],
  ['.wav', 'audio/wav'],
  ['.m4a', 'audio/mp4'],
  ['.aac', 'audio/aac'],
  ['.ogg', 'audio/ogg'],
  ['.opus', 'audio/opus'],
  ['.flac', 'audio/flac'],
])

/** Media for a page that another server delivers; only that page's origin may read them when it is named. */
export async function createMediaServer(
  media: ReadonlyMap<string, string> | FileResolver,
  { port, allowedOrigin = '*' }: { port?: number; allowedOrigin?: string } = {},
): Promise<MediaServer> {
  const resolveMedia = typeof media === 'function' ? media : (id: string) => media.get(id)
  // A page needs leave to send a range header across origins, and without the exposed names its
  // script couldn't read which part it got.
  const headers = {
    'Access-Control-Allow-Origin': allowedOrigin,
    'Cross-Origin-Resource-Policy': 'cross-origin',
    'Access-Control-Allow-Headers': 'range',
    'Access-Control-Expose-Headers': 'content-range, accept-ranges, content-length',
  }
  const answer = async (path: string, request: IncomingMessage, response: ServerResponse) => {
    const { origin } = request.headers
    // A request without an Origin header passes, since browsers leave it out when a plain media
    // element loads a file.
    if (allowedOrigin !== '*' && origin !== undefined && origin !== allowedOrigin) {
      throw new HttpError(403, 'FOREIGN_ORIGIN', 'This page may not read the media')
    }
    const mediaId = mediaIdOf(path)
    if (mediaId === undefined) throw new HttpError(404, 'NOT_FOUND', 'not found')
    await serveMedia(mediaId, resolveMedia, mediaContentType, request, response)
  }
  const server = await startLoopbackServer(headers, answer, port)
  return { ...server, url: (mediaId) => mediaAddress(server.base, mediaId) }
}

/**
 * Encoding keeps an id with a slash in one piece: "a/b" becomes "a%2Fb".
 */
export function mediaAddress(base: string, mediaId: string): string {
  return `${base}/media/${encodeURIComponent(mediaId)}`
}

/** The id that a decoded path names; not yet checked. */
export function mediaIdOf(path: string): string | undefined {
  // "/media/a/b" yields "a/b"; turning that down is left to `serveMedia`. The s flag lets the dot
  // match line breaks too.
  return /^\/media\/(.+)$/s.exec(path)?.[1]
}

/**
 * An id without a file gives a 404. Ranges are allowed so that a player can seek without loading
 * the whole file.
 */
export async function serveMedia(
  mediaId: string,
  resolveMedia: FileResolver,
  contentTypeOf: (file: string) => string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const file = resolveMedia(assertSinglePathComponent(mediaId, 'media id'))
  if (!file) throw new HttpError(404, 'NOT_FOUND', 'media not found')
  await serveFile(request, response, file, { contentType: contentTypeOf(file), allowRange: true })
}

/**
 * An extension that isn't listed is sent as plain bytes, not refused.
 */
export function mediaContentType(file: string): string {
  return MEDIA_TYPES.get(extname(file).toLowerCase()) ?? 'application/octet-stream'
}
