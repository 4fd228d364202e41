import vue from 'eslint-plugin-vue'
import tseslint from 'typescript-eslint'

const areas = [
  'messages',
  'search',
  'patients',
  'teams',
  'cases',
  'orgs',
  'account',
  'admin',
  'devtools',
  'guest',
]
/**
 * The folders of src/, from the lowest: each may import from those before it. Types may come from anywhere.
 */
const floors = ['core', 'shared', 'lists', 'pickers', 'threads', 'calls', ...areas, 'app']

const mayNotImport = (folder, folders) => ({
  files: [`src/${folder}/**`],
  rules: {
    '@typescript-eslint/no-restricted-imports': [
      'error',
      {
        patterns: [
          {
            group: folders.map((name) => `@/${name}/**`),
            message: `${folder} stands below it`,
            allowTypeImports: true,
          },
        ],
      },
    ],
    'no-restricted-syntax': [
      'error',
      {
        selector: `ImportExpression[source.value=/^@.(${folders.join('|')})./]`,
        message: `${folder} stands below it`,
      },
    ],
  },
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
      'no-restricted-imports': [
        'error',
        { name: 'vue', importNames: ['defineAsyncComponent'], message: 'Take lazy of core/lazy.' },
      ],
      'no-new-func': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
      '@typescript-eslint/consistent-type-imports': 'error',
      // Prettier takes care of the layout.
      'vue/max-attributes-per-line': 'off',
      'vue/singleline-html-element-content-newline': 'off',
      'vue/html-self-closing': 'off',
      'vue/html-indent': 'off',
      'vue/html-closing-bracket-newline': 'off',
      'vue/multiline-html-element-content-newline': 'off',
      'vue/first-attribute-linebreak': 'off',
      // Names of components, props and events must not change.
      'vue/multi-word-component-names': 'off',
      'vue/prop-name-casing': 'off',
      'vue/attribute-hyphenation': 'off',
      'vue/v-on-event-hyphenation': 'off',
      'vue/require-default-prop': 'off',
    },
  },
  {
    files: ['src/*/*routes.ts'],
    ignores: ['src/messages/routes.ts'],
    rules: {
      'no-restricted-imports': [
        'error',
        { patterns: [{ group: ['*.vue'], message: 'Screens load with their routes: () => import(…)' }] },
      ],
    },
  },
  ...floors.slice(0, -1).map((floor, level) => mayNotImport(floor, floors.slice(level + 1))),
)
