/**
 * Brazilian Portuguese texts for switching the interface language, including the message for a
 * language that fails to load.
 */
export default {
  language: {
    label: 'Idioma',
    ariaLabel: 'Alterar o idioma',
    failed: 'Não foi possível carregar o idioma',
  },
}
