export default {
  fonts: {
    unavailable: '{{fonts}} konnte nicht geladen werden. Stattdessen ist {{fallback}} zu sehen.',
    missingFeature: '{{font}} hat die Funktion {{tag}} nicht. Vorhanden sind: {{features}}.',
  },
}
