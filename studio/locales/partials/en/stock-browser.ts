/**
 * English texts for searching Pexels and adding a result to the timeline. The kinds are lower case
 * because they land mid-sentence: the key image with id 42 gives "Add stock photo 42 to timeline".
 */
export default {
  stockBrowser: {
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
  },
}
