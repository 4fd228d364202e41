import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'

const areas = [
  'app',
  'account',
  'threads',
  'messages',
  'search',
  'cases',
  'teams',
  'patients',
  'orgs',
  'calls',
  'guest',
  'admin',
  'devtools',
]

/** Imports run one way: areas → shared → core. Types may come from anywhere. */
const mayNotImport = (folders, message) => ({
  '@typescript-eslint/no-restricted-imports': [
    'error',
    { patterns: [{ group: folders.map((folder) => `@/${folder}/**`), message, allowTypeImports: true }] },
  ],
})

export default tseslint.config(
  { ignores: ['dist', 'node_modules', 'public', 'test-results', 'playwright-report'] },
  tseslint.configs.recommended,
  vue.configs['flat/recommended'],
  {
    files: ['**/*.vue'],
    languageOptions: { parserOptions: { parser: tseslint.parser } },
  },
  {
    rules: {
      'no-undef': 'off',
      'no-console': [
        'error',
        { allow: ['warn', 'error', 'debug', 'log', 'info', 'groupCollapsed', 'groupEnd', 'table'] },
      ],
      'no-eval': 'error',
      'no-new-func': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/consistent-type-imports': 'error',
      // Layout is the formatter's matter.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      // Names of components, props and events are fixed contracts.
      'vue/multi-word-component-names': 'off',
      'vue/prop-name-casing': 'off',
      'vue/attribute-hyphenation': 'off',
      'vue/v-on-event-hyphenation': 'off',
      'vue/require-default-prop': 'off',
    },
  },
  {
    files: ['src/core/**'],
    rules: mayNotImport(['shared', ...areas], 'core knows no service and no screen'),
  },
  { files: ['src/shared/**'], rules: mayNotImport(areas, 'shared knows no area') },
)
