cc -std=c11 main.c $(pkg-config --cflags --libs fenlow) -o first
