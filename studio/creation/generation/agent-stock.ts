/*
 * Searches Pexels and imports a chosen result, as two tools joined by a map in memory. A search
 * stores what it finds by id, and an import accepts only an id that is still in that map and has
 * not expired. Each asks for its own approval before it contacts the service.
 */
import type { ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { refuseInvalid } from '@/executor/core/errors'
import { fact } from '@/executor/core/facts'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { downloadStock, type StockResult, searchStock } from './stock'

/** By the id that `import_stock` takes. */
const found = new Map<string, StockResult>()

export async function searchStockMedia(
  { args }: ToolCall<'search_stock'>,
  { signal, approveService, assertCurrent }: HandlerContext,
): Promise<ToolResult> {
  const search = args
  const { kind, query } = search
  await approveService({
    summary: `Search Pexels for ${kind === 'video' ? 'videos' : 'images'}: ${query}`,
    details: [
      fact('text', 'Sends only these words. No project media, no credits and no download.', { text: query }),
    ],
  })
  const { results, total } = await searchStock(search, signal)
  assertCurrent()
  // Expired results are dropped with each search, which keeps the map from growing without end.
  // Deleting entries while iterating over a Map is allowed. A result found again replaces its
  // older entry.
  for (const [id, { expires }] of found) if (expires < Date.now()) found.delete(id)
  for (const result of results) found.set(result.id, result)
  // The file and thumbnail addresses are taken out of the answer; the import gets the full entry
  // from the map instead.
  return {
    summary: `${results.length} of ${total} Pexels results. Import one with import_stock within 30 minutes.`,
    data: {
      results: results.map(({ id, url: _url, thumbnail: _thumbnail, ...known }) => ({
        resultId: id,
        ...known,
      })),
      total,
      page: search.page,
    },
  }
}

export async function importStockMedia(
  { args: { resultId } }: ToolCall<'import_stock'>,
  { signal, approve, assertCurrent, onProgress, importAsset }: HandlerContext,
): Promise<ToolResult> {
  const result = found.get(resultId)
  // Expiry is tested here as well, because old entries are removed only by the next search.
  if (!result || result.expires < Date.now()) {
    return refuseInvalid('This stock result is not known any more. Search again and use a new resultId.')
  }
  const { label, attribution } = result
  await approve({
    summary: `Import from Pexels: ${label}`,
    details: [
      fact(
        'file',
        `Download this file by ${attribution.author} into the current project Assets, up to 128 MiB, with its attribution (${attribution.license}).`,
        { name: label },
      ),
      'No credits, no upload and no timeline placement. Completed imports remain after Stop.',
    ],
  })
  onProgress(`Downloading ${label}`)
  const file = await downloadStock(result, signal)
  assertCurrent()
  return importAsset(file, attribution)
}
