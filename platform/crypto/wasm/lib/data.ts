/** Buffer for the input of a call. Ciphers replace it by their output. */
export const DATA: usize = memory.data(65536, 16);
export const DATA_LENGTH: u32 = 65536;
