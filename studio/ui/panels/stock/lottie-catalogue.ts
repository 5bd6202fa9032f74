/*
 * Fetches one page of animations from a GraphQL catalogue, either by search or by category, and
 * turns the answer into plain `LottieAnimation` items. The request names one root field, and the
 * same name is used to find the page in the answer. Nodes are validated one by one, so a malformed
 * node drops out without failing its page. HTTP failures and GraphQL errors are thrown.
 */
import { z } from 'zod'

export type LottieCategory = 'featured' | 'popular' | 'recent'

export interface LottieAnimation {
  id: string
  name: string
  author: string
  /** The page of the animation. */
  pageUrl?: string
  /** The file. */
  url: string
  pictureUrl?: string
}

interface BrowseRequest {
  category: LottieCategory
  query?: string
  first?: number
  after?: string
  signal?: AbortSignal
}

export interface LottieBrowsePage {
  items: LottieAnimation[]
  /**
   * Absent when the service gives none, or an empty one; otherwise pass it as `after` to get the
   * following page.
   */
  endCursor?: string
  hasNextPage: boolean
  /**
   * Counts what the service has, not what `items` holds; without a count from the service it is
   * the length of `items`.
   */
  totalCount: number
}

/** Where the catalogue answers; without an address there is none. */
const LOTTIE_CATALOGUE: string = import.meta.env.VITE_LOTTIE_CATALOGUE ?? ''

const ROOT_FIELDS: Record<LottieCategory, string> = {
  featured: 'featuredPublicAnimations',
  popular: 'popularPublicAnimations',
  recent: 'recentPublicAnimations',
}
const SEARCH_FIELD = 'searchPublicAnimations'
const NODE_FIELDS = 'id name url lottieUrl jsonUrl imageUrl createdBy { username }'

const webLink = z.url({ protocol: /^https$/ })
/**
 * Only the id is required. A file or picture link that is not https becomes null through `catch`,
 * so one bad link does not cost the whole node.
 */
const nodeSchema = z.object({
  id: z.union([z.string(), z.number()]),
  name: z.string().nullish(),
  url: z.string().nullish(),
  lottieUrl: webLink.nullish().catch(null),
  jsonUrl: webLink.nullish().catch(null),
  imageUrl: webLink.nullish().catch(null),
  createdBy: z.object({ username: z.string().nullish() }).nullish(),
})

interface Answer {
  errors?: { message?: string }[]
  data?: Record<
    string,
    {
      totalCount?: number
      pageInfo?: { hasNextPage?: boolean; endCursor?: string | null }
      edges?: { node: unknown }[]
    } | null
  >
}

/** The next page begins after the `endCursor` of the one before. */
export async function fetchLottieBrowsePage({
  category,
  query = '',
  first = 30,
  after,
  signal,
}: BrowseRequest): Promise<LottieBrowsePage> {
  const search = query.trim()
  // A search takes precedence and the category is then ignored: 'recent' with ' gull ' searches
  // for 'gull', while blanks alone trim to nothing and browse 'recent'.
  const field = search ? SEARCH_FIELD : ROOT_FIELDS[category]
  // `query` is sent only for a search, in step with the variables that the built query declares.
  const variables = { first, after: after ?? null, ...(search && { query: search }) }
  const response = await fetch(LOTTIE_CATALOGUE, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    credentials: 'omit',
    body: JSON.stringify({ query: buildLottieBrowseQuery(field, search !== ''), variables }),
    signal,
  })
  if (!response.ok) throw new Error(`LottieFiles request failed (${response.status})`)
  const { errors, data }: Answer = await response.json()
  // GraphQL can report errors under status 200, so `response.ok` alone is not enough.
  if (errors?.length) throw new Error(errors[0]?.message || 'LottieFiles returned an error')
  const page = data?.[field]
  if (!page) return { items: [], hasNextPage: false, totalCount: 0 }
  // Unusable nodes vanish here, so a page can hold fewer than `first` items, or none, while
  // `hasNextPage` is still true.
  const items = (page.edges ?? []).flatMap(({ node }) => readAnimation(node))
  const { hasNextPage = false, endCursor } = page.pageInfo ?? {}
  return {
    items,
    hasNextPage,
    ...(endCursor && { endCursor }),
    totalCount: page.totalCount ?? items.length,
  }
}

/**
 * The search text travels as the variable `$query` and is never spliced into this string. For a
 * search the call reads `searchPublicAnimations(query: $query, first: $first, after: $after)`.
 */
function buildLottieBrowseQuery(rootField: string, withSearch: boolean): string {
  const declared = `($first: Int!, $after: String${withSearch ? ', $query: String!' : ''})`
  const passed = `${withSearch ? 'query: $query, ' : ''}first: $first, after: $after`
  const selection = `totalCount pageInfo { hasNextPage endCursor } edges { node { ${NODE_FIELDS} } }`
  return `query LottieBrowse${declared} { ${rootField}(${passed}) { ${selection} } }`
}

/**
 * Gives a list of one or none, which lets the caller's `flatMap` drop what cannot be used.
 */
function readAnimation(node: unknown): LottieAnimation[] {
  const found = nodeSchema.safeParse(node).data
  // `safeParse` does not throw; on a mismatch `found` is undefined and so is `url`. The JSON file
  // serves only when there is no usable `lottieUrl`.
  const url = found?.lottieUrl ?? found?.jsonUrl
  if (!found || !url) return []
  const { id, name, url: pageUrl, imageUrl, createdBy } = found
  return [
    {
      id: String(id),
      name: name || 'Lottie',
      author: createdBy?.username ?? '',
      url,
      ...(pageUrl && { pageUrl }),
      ...(imageUrl && { pictureUrl: imageUrl }),
    },
  ]
}
