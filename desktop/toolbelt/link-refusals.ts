/** Their media is protected or sold by subscription. */
const PROTECTED_SITES = [
  'netflix.com',
  'disneyplus.com',
  'hulu.com',
  'max.com',
  'hbomax.com',
  'primevideo.com',
  'peacocktv.com',
  'paramountplus.com',
  'discoveryplus.com',
  'crunchyroll.com',
  'tv.apple.com',
  'spotify.com',
  'music.apple.com',
  'tidal.com',
  'deezer.com',
  'patreon.com',
  'onlyfans.com',
  'fansly.com',
]

/** Why the link is not fetched, or nothing when it may be. */
export function refusalFor(link: string): string | undefined {
  const url = URL.parse(link)
  if (!url) return `${link} is not a link. Give a full http(s) URL.`
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    return `Only http and https links can be fetched, not ${url.protocol}`
  }
  if (url.username || url.password) {
    return 'Links with a sign-in in them are not fetched; Quobrix does not sign in for you.'
  }
  const host = siteOf(link)
  const site = PROTECTED_SITES.find((entry) => host === entry || host.endsWith(`.${entry}`))
  if (!site) return undefined
  return `${site} protects its media with DRM or a subscription, so Quobrix does not download from it. Ask the person for a file they have the rights to use.`
}

/** The host without "www." and without the dot that may end a full name. */
export function siteOf(link: string): string {
  return new URL(link).hostname.replace(/^www\./, '').replace(/\.$/, '')
}
