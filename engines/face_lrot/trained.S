/* The trained numbers as a constant of the library. */
  .section .rodata
  .balign 16
  .global kelo_eye_network
  .hidden kelo_eye_network
  .type kelo_eye_network, %object
kelo_eye_network:
  .incbin EYE_NETWORK
  .balign 4
  .size kelo_eye_network, . - kelo_eye_network
  .section .note.GNU-stack, "", %progbits
