/**
 * English texts for a welcome with two questions, what the user makes and how experienced they
 * are. welcomeName greets by name and welcome does without one. Both say "two short questions", so
 * adding a third group would make them wrong.
 */
export default {
  onboarding: {
    checking: 'Opening Studio…',
    welcome: 'Welcome to Quobrix Studio. Two short questions help us improve it.',
    welcomeName: 'Welcome, {{name}}. Two short questions help us improve Studio.',
    skip: 'Skip',
    makes: {
      title: 'What do you want to make?',
      social: 'Videos for social media',
      films: 'Films and documentaries',
      teaching: 'Lessons and tutorials',
      products: 'Product videos and ads',
      other: 'Something else',
    },
    experience: {
      title: 'How well do you know video editing?',
      'new': 'I am new to it',
      some: 'I have edited a few videos',
      professional: 'I edit for a living',
    },
  },
}
