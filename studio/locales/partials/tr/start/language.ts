/**
 * Turkish texts for switching the language, including a failed load.
 */
export default {
  language: {
    label: 'Dil',
    ariaLabel: 'Dili değiştir',
    failed: 'Dil yüklenemedi',
  },
}
