/* The packed front end, as asset_pack.cpp reads it. */
    .section .rodata
    .balign 16
    .globl packed_pages_begin, packed_pages_end
packed_pages_begin:
    .incbin PACKED_PAGES
packed_pages_end:
    .section .note.GNU-stack, "", @progbits
