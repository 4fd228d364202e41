/** The commit that was built, in hexadecimal digits. */
declare const __BUILD_HASH__: string
/** When it was built, in epoch milliseconds. */
declare const __BUILD_TIME__: number
/** This is the build that a phone shell wraps. */
declare const __PHONE_BUILD__: boolean
