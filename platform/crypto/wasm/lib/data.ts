/** Where callers lay the data of a call, and take what was made of it. */
export const DATA: usize = memory.data(65536, 16);
export const DATA_LENGTH: u32 = 65536;
