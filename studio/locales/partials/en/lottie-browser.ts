export const lottieBrowser = {
  tabLabel: 'Lottie',
  searchPlaceholder: 'Search animations',
  clearSearch: 'Clear search',
  categories: { featured: 'Featured', popular: 'Popular', recent: 'Recent' },
  addToMedia: 'Add to Assets',
  added: 'Added',
  importFailed: 'Import failed. Click to try again.',
  by: 'by {{author}}',
  empty: 'No animation matches',
  error: 'The animations could not be loaded',
  retry: 'Try again',
  previous: 'Previous page',
  next: 'Next page',
  goToPage: 'Page',
  ofTotal: 'of {{total}}',
  attributionNote:
    'Free animations from LottieFiles under the <license>Lottie Simple License</license>. Please credit the creator when you publish.',
}

export const stockBrowser = {
  search: 'Search Pexels',
  kind: 'What to look for',
  videos: 'Videos',
  photos: 'Photos',
  kinds: {
    video: 'video',
    image: 'photo',
  },
  addToTimeline: 'Add stock {{kind}} {{id}} to timeline',
  loading: 'Searching…',
  empty: 'Nothing was found',
  error: 'The search did not work',
  more: 'Show more',
  credit: 'Videos and photos provided by Pexels',
  adding: 'Adding {{label}} to the timeline…',
  added: 'Added {{label}} to the timeline',
}

export default { lottieBrowser, stockBrowser }
