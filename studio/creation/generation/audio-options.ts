/*
 * Answers one listing tool for three categories: sound effects from the local catalogue, and
 * voices and presenters that are fetched. Each source is reduced to options with an id and a
 * label, and a shared function then filters and pages them. Filtering happens on the whole list
 * before the page is cut, so the totals count all matches.
 */
import type { ToolArgs, ToolCall } from '@quobrix/agent-core/tools/catalogue'
import { soundLibraryCatalogue } from '@/audio/sfx/sound-library'
import { foldText } from '@/base/names'
import type { HandlerContext, ToolResult } from '@/executor/records'
import { listPresenters } from './presenters'
import { SERVICE_PRICES } from './service-prices'
import { listVoices, VOICE_LANGUAGES } from './voices'

/**
 * The least that an option has. Further fields such as tags or accent travel along and are
 * searched too, because the text of the option is its JSON.
 */
interface AudioOption {
  id: string
  label: string
}

type Paging = Pick<ToolArgs<'list_audio_options'>, 'query' | 'offset' | 'limit'>

/** The sounds of the library, and the voices and presenters of the hosted service. */
export async function listAudioOptions(
  { args: { category, ...paging } }: ToolCall<'list_audio_options'>,
  { signal }: HandlerContext,
): Promise<ToolResult> {
  if (category === 'avatars') return listAvatarPresenters(paging, signal)
  if (category === 'sfx') {
    const sounds = soundLibraryCatalogue.map(({ id, name: label, tags, category: kind }) => {
      return { id, label, tags, category: kind }
    })
    return audioOptionsPage(category, sounds, paging)
  }
  // Cloned voices carry only their mark, while the others tell gender, accent and the shared list
  // of languages.
  const voices = (await listVoices()).map(({ id, name: label, cloned, gender, accent }) =>
    cloned ? { id, label, cloned } : { id, label, gender, accent, languages: VOICE_LANGUAGES },
  )
  return audioOptionsPage(category, voices, paging)
}

/** The words of the query find an option by all that it tells. */
function audioOptionsPage(category: string, options: readonly AudioOption[], paging: Paging): ToolResult {
  // Removes repeated ids. For ids a, b, a the result is a, b, with a in its first position but
  // holding the values of its last entry.
  const unique = [...new Map(options.map((option) => [option.id, option])).values()]
  const { data, total } = pageOf(unique, paging, (option) => JSON.stringify(option))
  return { summary: `${total} matching ${category} options.`, data }
}

async function listAvatarPresenters(paging: Paging, signal: AbortSignal): Promise<ToolResult> {
  const presenters = await listPresenters(signal)
  // Own presenters come first, and each group keeps its order. This precedes the paging, so they
  // fill the first page.
  const options = [...presenters.filter(({ own }) => own), ...presenters.filter(({ own }) => !own)]
  const { data, total } = pageOf(
    options.map(({ id, name: label, own }) => ({ id, label, own })),
    paging,
    ({ label }) => label,
  )
  const [small, large] = [SERVICE_PRICES.avatar['480p'].perSecond, SERVICE_PRICES.avatar['720p'].perSecond]
  return {
    summary: `${total} presenters. An avatar video costs about ${small} credits a second at 480p (${large} at 720p) plus its narration.`,
    data: { ...data, avatar: { creditsPerSecond: { '480p': small, '720p': large } } },
  }
}

function pageOf<Option>(
  options: readonly Option[],
  { query = '', offset, limit }: Paging,
  textOf: (option: Option) => string,
) {
  // One matching word is enough, so more words widen the result. An empty query leaves no words
  // and keeps all options.
  const words = foldText(query).split(/\s+/).filter(Boolean)
  const matching = options.filter((option) => {
    const text = foldText(textOf(option))
    return words.length === 0 || words.some((word) => text.includes(word))
  })
  // With 45 matches and a limit of 20, offset 20 gives a next offset of 40; offset 40 ends at 60,
  // past the total, and gives null.
  const end = offset + limit
  return {
    total: matching.length,
    data: {
      options: matching.slice(offset, end),
      total: matching.length,
      nextOffset: end < matching.length ? end : null,
    },
  }
}
