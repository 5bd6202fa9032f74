export default {
  fonts: {
    unavailable: 'Não foi possível carregar {{fonts}}. {{fallback}} aparece no lugar.',
    missingFeature: '{{font}} não tem o recurso {{tag}}. Recursos disponíveis: {{features}}.',
  },
}
